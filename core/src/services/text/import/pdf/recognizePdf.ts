import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { type OcrProgress, platform } from "#core/base/registry/platform.ts";
import { ocrPdfDocument } from "../../ocr/ocrPdfDocument.ts";
import { NoTextFoundError } from "../importErrors.ts";
import type { ParsedBook } from "../parsedBook.ts";

/** The book of a scanned document. Where its pictures say nothing, the little text that was found must do. */
export async function recognizePdf(
  file: File,
  found: ParsedBook,
  signal: AbortSignal,
  onProgress?: (progress: OcrProgress) => void,
): Promise<ParsedBook> {
  const recognised = platform.ocrPdf
    ? await platform.ocrPdf(new Uint8Array(await file.arrayBuffer()), onProgress)
    : await ocrPdfDocument(file, signal, onProgress);
  clientLogger.info("pdf ocr result", { chars: recognised.length });
  const text = recognised.trim() === "" ? found.text : recognised;
  if (text.trim() === "") throw new NoTextFoundError();
  return { ...found, text };
}
