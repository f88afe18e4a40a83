import { sha256Hex } from "#core/base/bytes/sha256Hex.ts";

const KINDS = { digest: sha256Hex, compile: WebAssembly.compile };
type Kind = keyof typeof KINDS;
type Result<K extends Kind> = ReturnType<(typeof KINDS)[K]>;

export interface FileWork {
  kind: Kind;
  file: Blob;
}

/** From this size on, a worker reads the file. For a smaller one, starting the worker would take longer. */
const LARGE_FILE_BYTES = 1_000_000;

/** Has a worker read a large file, which would hold up the window. */
export function workAside<K extends Kind>(kind: K, file: Blob): Result<K> {
  const work = { kind, file };
  return (file.size < LARGE_FILE_BYTES ? workOnFile(work) : askWorker(work)) as Result<K>;
}

export async function workOnFile({ kind, file }: FileWork): Promise<unknown> {
  return KINDS[kind](await file.arrayBuffer());
}

function askWorker(work: FileWork): Promise<unknown> {
  const worker = new Worker(new URL("./fileWorker.ts", import.meta.url), { type: "module" });
  return new Promise((resolve, reject) => {
    worker.onmessage = ({ data }) => resolve(data);
    worker.onerror = ({ message }) => reject(new Error(`file worker died: ${message || "unknown"}`));
    worker.postMessage(work);
  }).finally(() => worker.terminate());
}
