import type { PDFDocumentProxy, PDFPageProxy } from "pdfjs-dist";
import type { TextContent } from "pdfjs-dist/types/src/display/api";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { type PdfLine, pdfLines } from "./pdfLines.ts";

/** Most take a few milliseconds. */
const LONGEST_PAGE_MS = 10_000;
/** A document that begins with so many empty pages has no others. */
const EMPTY_PAGES = 100;
const MOST_LOGGED = 20;

export interface PdfPages {
  pages: PdfLine[][];
  /** Whether some of them couldn't be read. */
  isDamaged: boolean;
  /** Nothing can be recognised on pages that show nothing. */
  isEmpty: boolean;
}

/** The text of a document, page by page. Fails when a page doesn't come to its end. */
export async function readPages(document: PDFDocumentProxy): Promise<PdfPages> {
  const pages: PdfLine[][] = [];
  const failures: unknown[] = [];
  for (let number = 1; number <= document.numPages; number += 1) {
    try {
      const page = await document.getPage(number);
      pages.push(pdfLines(await readText(page)));
      page.cleanup();
    } catch (err) {
      if (err instanceof EndlessPageError) throw err;
      failures.push(err);
      pages.push([]);
      if (failures.length <= MOST_LOGGED) clientLogger.warn("pdf page read failed", err, { page: number });
    }
    if (number === EMPTY_PAGES && pages.every(({ length }) => length === 0) && (await showNothing(document))) {
      return { pages, isDamaged: failures.length > 0, isEmpty: true };
    }
  }
  if (failures.length > 0 && failures.length === pages.length) throw failures[0];
  return { pages, isDamaged: failures.length > 0, isEmpty: false };
}

export class EndlessPageError extends Error {
  override readonly name = "EndlessPageError";
}

/** Pages may draw others in themselves without end, or unpack to more than the memory holds. */
function readText(page: PDFPageProxy): Promise<TextContent> {
  const { promise: late, reject } = Promise.withResolvers<never>();
  const timer = setTimeout(() => reject(new EndlessPageError("a page of the PDF doesn't end")), LONGEST_PAGE_MS);
  return Promise.race([page.getTextContent(), late]).finally(() => clearTimeout(timer));
}

/** Tells by the first pages, up to one that shows something. */
async function showNothing(document: PDFDocumentProxy): Promise<boolean> {
  const { OPS } = await import("pdfjs-dist");
  const shows = new Set(
    Object.entries(OPS).flatMap(([name, code]) => (/^(?:paint|show|shading|const)/.test(name) ? code : [])),
  );
  for (let number = 1; number <= EMPTY_PAGES; number += 1) {
    const page = await document.getPage(number);
    const { fnArray } = await page.getOperatorList();
    page.cleanup();
    if (fnArray.some((operator) => shows.has(operator))) return false;
  }
  return true;
}
