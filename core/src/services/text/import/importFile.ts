import type { OcrProgress } from "#core/base/registry/platform.ts";
import { bringTextAhead, forgetTextAhead } from "#core/data/books/textAhead.ts";
import { keepSentencesAhead } from "../enrichment/sentencesAhead.ts";
import { textVersionOf } from "../storage/textVersion.ts";
import { fileExtensionOf } from "./fileTypes.ts";
import { NoTextFoundError, reviveImportError } from "./importErrors.ts";
import type { FromImportWorker, ImportedBook, ImportStage, ToImportWorker } from "./importMessages.ts";
import type { ParsedBook } from "./parsedBook.ts";
import { warnPercentDensity } from "./warnPercentDensity.ts";

type OnStage = (stage: ImportStage) => void;

interface Reading {
  file: File;
  book: Promise<ImportedBook>;
  /** Tells the stages that are done, and each further one. */
  watch: (onStage: OnStage) => void;
  stopping: AbortController;
}

/** Started before there is a file for it. */
let waitingWorker: Worker | undefined;
/** The file that was picked, read before anybody asks for its book. */
let ahead: Reading | undefined;

/**
 * Reads the file that was picked for an import and gives its book, or gets ready for one while there is none. Nothing is
 * stored, and a failure shows when the book is asked for.
 */
export function readAhead(file: File | null): Promise<ImportedBook> | undefined {
  if (!file || ahead?.file !== file) {
    ahead?.stopping.abort();
    forgetTextAhead();
    ahead = file ? startReading(file) : undefined;
    if (ahead) void prepareForScan(ahead);
  }
  if (!file) waitingWorker ??= startImportWorker();
  return ahead?.book;
}

/** Loading the recognizer takes seconds, in which a reader may still be choosing where to keep the book. */
async function prepareForScan(reading: Reading): Promise<void> {
  const failure = await reading.book.then(
    () => undefined,
    (error: unknown) => error,
  );
  if (!isScan(failure)) return;
  const { prepareOcr } = await import("../ocr/ocrPdfDocument.ts");
  // By now the book may have been asked for, or the file taken back.
  if (ahead === reading) prepareOcr(reading.stopping.signal);
}

/** Ends what `readAhead` began, unless the book has been asked for. */
export function stopReadingAhead(): void {
  ahead?.stopping.abort();
  ahead = undefined;
  forgetTextAhead();
  waitingWorker?.terminate();
  waitingWorker = undefined;
}

/**
 * Reads a book file in the background. Fails when it can't be read or holds no text, also not in the pictures of its
 * pages, which are only looked at here: that takes minutes, and whoever picks a file may not want it. Nothing of it goes
 * on once `signal` has stopped it.
 */
export async function importFile(
  file: File,
  onStage: OnStage,
  onOcrProgress?: (progress: OcrProgress) => void,
  signal?: AbortSignal,
): Promise<ImportedBook> {
  signal?.throwIfAborted();
  const reading = ahead?.file === file ? ahead : startReading(file);
  if (reading === ahead) ahead = undefined;
  const { stopping } = reading;
  signal?.addEventListener("abort", () => {
    stopping.abort(signal.reason);
    forgetTextAhead();
  });
  reading.watch(onStage);
  const book = await reading.book.catch(async (error: unknown) => {
    if (!isScan(error)) throw error;
    const { recognizePdf } = await import("./pdf/recognizePdf.ts");
    const parsed = await recognizePdf(file, error.found, onOcrProgress, stopping.signal);
    return readInWorker(startImportWorker(), { kind: "parsed", parsed }, onStage, stopping.signal);
  });
  warnPercentDensity(fileExtensionOf(file.name), book.text);
  return book;
}

const isScan = (error: unknown): error is NoTextFoundError & { found: ParsedBook } =>
  error instanceof NoTextFoundError && error.found !== undefined;

function startReading(file: File): Reading {
  const done: ImportStage[] = [];
  const stopping = new AbortController();
  let tell: OnStage = () => {};
  const worker = waitingWorker ?? startImportWorker();
  waitingWorker = undefined;
  const onStage = (stage: ImportStage) => {
    done.push(stage);
    tell(stage);
  };
  const book = readInWorker(worker, { kind: "file", file }, onStage, stopping.signal);
  book.catch(() => {
    // Whoever asks for the book gets the failure.
  });
  return {
    file,
    book,
    watch(onStage) {
      done.forEach(onStage);
      tell = onStage;
    },
    stopping,
  };
}

function startImportWorker(): Worker {
  const worker = new Worker(new URL("../../../../../workers/importWorker.ts", import.meta.url), { type: "module" });
  worker.onerror = () => {
    // One that died while it waited would never answer.
    if (waitingWorker === worker) waitingWorker = undefined;
  };
  return worker;
}

/** The worker ends with its book's sentences, or when it is told to stop. */
function readInWorker(
  worker: Worker,
  message: ToImportWorker,
  onStage: OnStage,
  signal: AbortSignal,
): Promise<ImportedBook> {
  return new Promise<ImportedBook>((resolve, reject) => {
    let nameText = async (_hash: string) => {};
    worker.onmessage = ({ data }: MessageEvent<FromImportWorker>) => {
      if (data.kind === "stage") onStage(data.stage);
      else if (data.kind === "text") nameText = bringTextAhead(data.bytes);
      else if (data.kind === "error") reject(reviveImportError(data));
      else {
        const { contentHash, toc } = data.book;
        keepSentencesAhead(textVersionOf(contentHash, { stored: toc, manual: [] }, []), worker, signal);
        resolve(nameText(contentHash).then(() => data.book));
      }
    };
    worker.onerror = ({ message: reason }) => reject(new Error(`import worker died: ${reason || "unknown"}`));
    signal.throwIfAborted();
    signal.addEventListener("abort", () => {
      worker.terminate();
      reject(signal.reason);
    });
    worker.postMessage(message);
  }).catch((error: unknown) => {
    worker.terminate();
    throw error;
  });
}
