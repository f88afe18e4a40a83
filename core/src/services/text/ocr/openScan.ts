/** A scanned document, whose pages are pictures. */
export interface Scan {
  pages: number;
  /** By number, from 1. */
  pageImage: (page: number) => Promise<ImageBitmap>;
  close: () => void;
}

/** The first one opens the document, and is answered with the number of its pages; the others ask for one of them. */
export interface ToScanWorker {
  question: { file: Blob } | { page: number };
  port: MessagePort;
}

/** In a worker, since drawing a page would hold up the window. */
export async function openScan(file: Blob, signal?: AbortSignal): Promise<Scan> {
  const worker = new Worker(new URL("../../../../../workers/scanWorker.ts", import.meta.url), { type: "module" });
  const failure = new Promise<never>((_, reject) => {
    worker.onerror = ({ message }) => reject(new Error(`scan worker died: ${message || "unknown"}`));
  });
  const ask = <Answer>(question: ToScanWorker["question"]) => {
    const { port1, port2 } = new MessageChannel();
    const answer = new Promise<Answer>((resolve) => {
      port1.onmessage = ({ data }) => resolve(data);
    });
    worker.postMessage({ question, port: port2 } satisfies ToScanWorker, [port2]);
    return Promise.race([answer, failure]).finally(() => port1.close());
  };
  const close = () => worker.terminate();
  signal?.addEventListener("abort", close);
  try {
    return { pages: await ask<number>({ file }), pageImage: (page) => ask<ImageBitmap>({ page }), close };
  } catch (error) {
    close();
    throw error;
  }
}
