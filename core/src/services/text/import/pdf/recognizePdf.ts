/*
 * Recognises the text of a PDF, with the platform's own recogniser where it has one and the shared
 * one otherwise, and puts it in place of the text in the book already parsed.
 */
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { type OcrProgress, platform } from "#core/base/registry/platform.ts";
import { ocrPdfDocument } from "../../ocr/ocrPdfDocument.ts";
import { UnknownLanguageError } from "../../ocr/UnknownLanguageError.ts";
import { NoTextFoundError } from "../importErrors.ts";
import type { ParsedBook } from "../parsedBook.ts";

/** The book of a scanned document. Where its pictures say nothing, the little text that was found must do. */
export async function recognizePdf(
  file: File,
  found: ParsedBook,
  onProgress?: (progress: OcrProgress) => void,
  signal?: AbortSignal,
): Promise<ParsedBook> {
  const recognising = platform.ocrPdf
    ? platform.ocrPdf(new Uint8Array(await file.arrayBuffer()), onProgress)
    : ocrPdfDocument(file, onProgress, signal);
  const recognised = await recognising.catch((error: unknown) => {
    // The empty string makes the choice below fall back to `found.text`. Without such text the
    // caller gets the language error itself, not `NoTextFoundError`.
    if (error instanceof UnknownLanguageError && found.text.trim() !== "") return "";
    throw error;
  });
  clientLogger.info("pdf ocr result", { chars: recognised.length });
  // A result of blanks alone, such as "\n \n", counts as nothing.
  const text = recognised.trim() === "" ? found.text : recognised;
  if (text.trim() === "") throw new NoTextFoundError();
  return { ...found, text };
}
