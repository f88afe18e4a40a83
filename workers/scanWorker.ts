/*
 * Opens a scanned PDF, draws its pages as images and assembles recognised text, answering through
 * the port that came with each question. The opened document is kept between questions, so a file
 * must have been opened before a page is asked for.
 */
import type { PDFDocumentProxy } from "pdfjs-dist";
import { openPdf } from "#core/text/import/pdf/openPdf.ts";
import { assembleOcrText, joinOcrLines } from "#core/text/ocr/assembleOcrText.ts";
import type { ToScanWorker } from "#core/text/ocr/openScan.ts";
import { pdfPageImage } from "#core/text/ocr/pdfPageImage.ts";

let document: PDFDocumentProxy | undefined;

async function answer({ question, port }: ToScanWorker): Promise<void> {
  if ("file" in question) {
    document = await openPdf(new Uint8Array(await question.file.arrayBuffer()));
    port.postMessage(document.numPages);
  } else if ("recognised" in question) {
    port.postMessage(assembleOcrText(question.recognised, joinOcrLines, question.words));
  } else if (document) {
    const image = await pdfPageImage(document, question.page);
    // The second argument hands the image over instead of copying it.
    port.postMessage(image, [image]);
  }
}

self.onmessage = ({ data }: MessageEvent<ToScanWorker>) => {
  answer(data).catch(reportError);
};
