import { fileExtensionOf } from "./fileTypes.ts";
import { reviveImportError } from "./importErrors.ts";
import type { FromImportWorker, ImportedBook, ImportStage, ToImportWorker } from "./importMessages.ts";
import { parsePdf } from "./pdf/parsePdf.ts";
import { warnPercentDensity } from "./warnPercentDensity.ts";

function startImportWorker(): Worker {
  return new Worker(new URL("../../../../../workers/importWorker.ts", import.meta.url), { type: "module" });
}

/** Reads a book file in the background. Fails when it can't be read or holds no text. */
export async function importFile(file: File, onStage: (stage: ImportStage) => void): Promise<ImportedBook> {
  const ext = fileExtensionOf(file.name);
  const message: ToImportWorker =
    ext === ".pdf"
      ? { kind: "parsed", parsed: await parsePdf(new Uint8Array(await file.arrayBuffer())) }
      : { kind: "file", file };
  const book = await askImportWorker(message, onStage);
  warnPercentDensity(ext, book.text);
  return book;
}

function askImportWorker(message: ToImportWorker, onStage: (stage: ImportStage) => void): Promise<ImportedBook> {
  const worker = startImportWorker();
  return new Promise<ImportedBook>((resolve, reject) => {
    worker.onmessage = ({ data }: MessageEvent<FromImportWorker>) => {
      if (data.kind === "stage") onStage(data.stage);
      else if (data.kind === "done") resolve(data.book);
      else reject(reviveImportError(data.name, data.message));
    };
    worker.onerror = ({ message: reason }) => reject(new Error(`import worker died: ${reason || "unknown"}`));
    worker.postMessage(message);
  }).finally(() => worker.terminate());
}
