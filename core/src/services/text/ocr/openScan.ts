import type { OcrLine } from "./ocrEngine.ts";

/** A scanned document, whose pages are pictures. */
export interface Scan {
  pages: number;
  /** The picture of a page, by its number from 1. */
  pageImage: (page: number) => Promise<ImageBitmap>;
  /** The text of the book once all its pages are recognised, with the words of their language. */
  bookText: (recognised: readonly OcrLine[][], words?: ReadonlySet<string>) => Promise<string>;
  close: () => void;
}

/** The first one opens the document, and is answered with the number of its pages; the others ask for one, or for the text. */
export interface ToScanWorker {
  question: { file: Blob } | { page: number } | { recognised: readonly OcrLine[][]; words?: ReadonlySet<string> };
  port: MessagePort;
}

/** Pages may draw others in themselves without end. Several are drawn at once, so one alone may take long. */
const LONGEST_SILENCE_MS = 40_000;

/** Opens a scan in a worker: drawing its pages would hold up the window, and putting hundreds of them together too. */
export async function openScan(file: Blob, signal?: AbortSignal): Promise<Scan> {
  const worker = new Worker(new URL("../../../../../workers/scanWorker.ts", import.meta.url), { type: "module" });
  const { promise: failure, reject: fail } = Promise.withResolvers<never>();
  worker.onerror = ({ message }) => fail(new Error(`scan worker died: ${message || "unknown"}`));
  let asked = 0;
  let silence: ReturnType<typeof setTimeout> | undefined;
  const listen = (more: number) => {
    asked += more;
    clearTimeout(silence);
    if (asked > 0) silence = setTimeout(() => fail(new Error("scan worker doesn't answer")), LONGEST_SILENCE_MS);
  };
  const ask = <Answer>(question: ToScanWorker["question"]) => {
    const { port1, port2 } = new MessageChannel();
    const answer = new Promise<Answer>((resolve) => {
      port1.onmessage = ({ data }) => resolve(data);
    });
    worker.postMessage({ question, port: port2 } satisfies ToScanWorker, [port2]);
    listen(1);
    return Promise.race([answer, failure]).finally(() => {
      listen(-1);
      port1.close();
    });
  };
  const close = () => {
    worker.terminate();
    clearTimeout(silence);
  };
  signal?.addEventListener("abort", close);
  try {
    return {
      pages: await ask<number>({ file }),
      pageImage: (page) => ask<ImageBitmap>({ page }),
      bookText: (recognised, words) => ask<string>({ recognised, words }),
      close,
    };
  } catch (error) {
    close();
    throw error;
  }
}
