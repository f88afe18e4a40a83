import type { PDFDocumentProxy } from "pdfjs-dist";
import type { OcrProgress } from "#core/base/registry/platform.ts";
import { createOcrEngine } from "./ocrEngine.ts";
import { ocrPdfPages } from "./ocrPdfPages.ts";
import { ocrWorkerCount } from "./ocrWorkerCount.ts";
import { pdfPageImage } from "./pdfPageImage.ts";

/** Reads a scanned document with an engine of its own. */
export async function ocrPdfDocument(
  document: PDFDocumentProxy,
  onProgress?: (progress: OcrProgress) => void,
): Promise<string> {
  const engine = await createOcrEngine();
  try {
    const pageImage = (page: number) => pdfPageImage(document, page);
    return await ocrPdfPages(engine, document.numPages, pageImage, onProgress, ocrWorkerCount());
  } finally {
    engine.dispose();
  }
}
