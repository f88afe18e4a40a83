import type { PDFDocumentProxy } from "pdfjs-dist";
import { pdfFileUrls } from "./pdfFiles.ts";

type PdfReader = typeof import("pdfjs-dist");

let reader: Promise<PdfReader> | undefined;

async function loadPdfReader(): Promise<PdfReader> {
  const [pdf, worker] = await Promise.all([import("pdfjs-dist"), import("pdfjs-dist/build/pdf.worker.min.mjs?url")]);
  pdf.GlobalWorkerOptions.workerSrc = worker.default;
  return pdf;
}

/** Opens a document in a worker of its own; destroying the document's `loadingTask` ends it. */
export async function openPdf(bytes: Uint8Array): Promise<PDFDocumentProxy> {
  reader ??= loadPdfReader();
  try {
    const { getDocument } = await reader;
    return await getDocument({ data: bytes, cMapPacked: true, ...pdfFileUrls() }).promise;
  } catch (error) {
    // Loading the reader may have failed; the next document tries again.
    reader = undefined;
    throw error;
  }
}
