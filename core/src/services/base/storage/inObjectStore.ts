/**
 * Works on the one store of an object database of the page, in a transaction of its own. A write counts only when that
 * is committed: on a full disk its request may succeed all the same.
 */
export async function inObjectStore<Result>(
  { database: name, store }: { database: string; store: string },
  mode: "readonly" | "readwrite",
  work: (store: IDBObjectStore) => IDBRequest<Result>,
): Promise<Result> {
  const opening = indexedDB.open(name, 1);
  opening.onupgradeneeded = () => opening.result.createObjectStore(store);
  const database = await new Promise<IDBDatabase>((resolve, reject) => {
    opening.onsuccess = () => resolve(opening.result);
    opening.onerror = () => reject(opening.error ?? new Error("IndexedDB open failed"));
  });
  try {
    const transaction = database.transaction(store, mode);
    const request = work(transaction.objectStore(store));
    await new Promise<void>((resolve, reject) => {
      transaction.oncomplete = () => resolve();
      transaction.onabort = () => reject(transaction.error ?? new Error("IndexedDB transaction failed"));
    });
    return request.result;
  } finally {
    database.close();
  }
}
