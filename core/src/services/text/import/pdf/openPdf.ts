import type { PDFDocumentProxy } from "pdfjs-dist";
import { pdfFileUrls } from "./pdfFiles.ts";

type PdfReader = typeof import("pdfjs-dist");

let reader: Promise<PdfReader> | undefined;

async function loadPdfReader(): Promise<PdfReader> {
  const [pdf, worker] = await Promise.all([import("pdfjs-dist"), import("pdfjs-dist/build/pdf.worker.min.mjs?url")]);
  pdf.GlobalWorkerOptions.workerSrc = worker.default;
  return pdf;
}

/** For code that runs in a worker and draws pages there. The reader's own worker ends with that one. */
export async function openPdfInWorker(bytes: Uint8Array): Promise<PDFDocumentProxy> {
  const { getDocument, GlobalWorkerOptions } = await loadPdfReader();
  // Left to itself, the reader would look for the window's address.
  GlobalWorkerOptions.workerPort = new Worker(GlobalWorkerOptions.workerSrc, { type: "module" });
  const { fonts } = globalThis as unknown as { fonts: FontFaceSet };
  const ownerDocument = { fonts, createElement: () => new OffscreenCanvas(1, 1) } as unknown as HTMLDocument;
  const options = { cMapPacked: true, useWorkerFetch: true, ownerDocument, FilterFactory: NoFilters };
  return getDocument({ data: bytes, ...options, ...pdfFileUrls() }).promise;
}

/** Filters change colours, and need elements of a page. */
class NoFilters {
  addFilter = () => "none";
  addAlphaFilter = () => "none";
  addLuminosityFilter = () => "none";
  addKnockoutFilter = () => "none";
  addHCMFilter = () => "none";
  destroy(): void {}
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
