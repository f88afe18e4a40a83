import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { type OcrProgress, platform } from "#core/base/registry/platform.ts";
import { ocrPdfDocument } from "../../ocr/ocrPdfDocument.ts";
import { NoTextFoundError } from "../importErrors.ts";
import type { ParsedBook } from "../parsedBook.ts";
import { openPdf } from "./openPdf.ts";

/** The book of a scanned document. Where its pictures say nothing, the little text that was found must do. */
export async function recognizePdf(
  file: File,
  found: ParsedBook,
  onProgress?: (progress: OcrProgress) => void,
): Promise<ParsedBook> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  const recognised = await (platform.ocrPdf ? platform.ocrPdf(bytes, onProgress) : recognise(bytes, onProgress));
  clientLogger.info("pdf ocr result", { chars: recognised.length });
  const text = recognised.trim() === "" ? found.text : recognised;
  if (text.trim() === "") throw new NoTextFoundError();
  return { ...found, text };
}

async function recognise(bytes: Uint8Array, onProgress?: (progress: OcrProgress) => void): Promise<string> {
  const document = await openPdf(bytes);
  try {
    return await ocrPdfDocument(document, onProgress);
  } finally {
    await document.loadingTask.destroy();
  }
}
