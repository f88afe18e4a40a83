import type { PDFDocumentProxy } from "pdfjs-dist";
import { pdfFileUrls } from "./pdfFiles.ts";

/** The most pixels of a picture. The largest sheets aren't scanned with more, and each takes four bytes. */
const MOST_PIXELS = 2 ** 27;

/**
 * Opens a document, in a worker: reading one and drawing its pages may take long. The reader has a worker of its own
 * there, which ends with that one. Pictures of more than `mostPixels` are left out.
 */
export async function openPdf(bytes: Uint8Array, mostPixels = MOST_PIXELS): Promise<PDFDocumentProxy> {
  const [{ getDocument, GlobalWorkerOptions }, { default: workerUrl }] = await Promise.all([
    import("pdfjs-dist"),
    import("pdfjs-dist/build/pdf.worker.min.mjs?url"),
  ]);
  // Left to itself, the reader would look for the window's address.
  GlobalWorkerOptions.workerPort ??= new Worker(workerUrl, { type: "module" });
  const { fonts } = globalThis as unknown as { fonts: FontFaceSet };
  const ownerDocument = { fonts, createElement: () => new OffscreenCanvas(1, 1) } as unknown as HTMLDocument;
  const options = {
    maxImageSize: mostPixels,
    cMapPacked: true,
    useWorkerFetch: true,
    ownerDocument,
    FilterFactory: NoFilters,
  };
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
