import { vi } from "vitest";

/** An object database in memory that knows as much as `inObjectStore` and its users ask of it. */
export function installMemoryObjectStore(): { fail: (message: string | null) => void; isOpen: () => boolean } {
  const records = new Map<IDBValidKey, unknown>();
  let isNew = true;
  let opened = 0;
  let failure: string | null = null;

  const answer = (result: unknown, before?: (request: IDBOpenDBRequest) => void) => {
    const request = { result, error: null } as unknown as IDBOpenDBRequest;
    queueMicrotask(() => {
      if (failure) {
        Object.assign(request, { error: new Error(failure) });
        request.onerror?.(new Event("error"));
        return;
      }
      before?.(request);
      request.onsuccess?.(new Event("success"));
    });
    return request;
  };
  const store = {
    get: (key: IDBValidKey) => answer(records.get(key)),
    put: (value: unknown, key: IDBValidKey) => answer(records.set(key, value) && key),
    delete: (key: IDBValidKey) => answer(records.delete(key)),
    getAll: () => answer([...records.values()]),
    getAllKeys: () => answer([...records.keys()]),
    count: () => answer(records.size),
  };
  const transaction = () => {
    const begun = { objectStore: () => store, error: null } as unknown as IDBTransaction;
    // The transaction ends after its one request has been answered.
    setTimeout(() => {
      if (failure) begun.onabort?.(new Event("abort"));
      else begun.oncomplete?.(new Event("complete"));
    });
    return begun;
  };
  const close = () => {
    opened -= 1;
  };
  const database = { createObjectStore: () => store, transaction, close };
  vi.stubGlobal("indexedDB", {
    open: () =>
      answer(database, (request) => {
        opened += 1;
        if (isNew) request.onupgradeneeded?.(new Event("upgradeneeded") as IDBVersionChangeEvent);
        isNew = false;
      }),
  });
  return {
    isOpen: () => opened > 0,
    fail(message) {
      failure = message;
    },
  };
}
