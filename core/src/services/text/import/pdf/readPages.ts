import type { PDFDocumentProxy, PDFPageProxy } from "pdfjs-dist";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { PdfLine } from "./pdfLine.ts";
import { pdfLines } from "./pdfLines.ts";

/** A page whose text isn't read by then is given up. Most take a few milliseconds. */
const LONGEST_PAGE_MS = 10_000;
/** Going through all that a page draws takes longer than reading its text, up to 25 times for a map of a million lines. */
const LONGEST_DRAWING = { least: 4000, times: 30, most: 20_000 };
/** A page with fewer characters is a picture, whatever its text layer holds. */
export const MIN_PDF_CHARS_PER_PAGE = 50;
/** A document that begins with so many empty pages has no others. */
const EMPTY_PAGES = 100;
const MOST_LOGGED = 20;
/** So many pictures on pages of their own, one after the other, are no plates of a book but scanned pages of it. */
const SCANNED_PAGES = 3;

export interface PdfPages {
  pages: PdfLine[][];
  /** Whether some of them couldn't be read, or are scans among typed ones. */
  isDamaged: boolean;
  /** Whether the pages show nothing at all, so that nothing can be recognised on them. */
  isEmpty: boolean;
}

/** The text of a document, page by page. Fails when a page doesn't come to its end. */
export async function readPages(document: PDFDocumentProxy): Promise<PdfPages> {
  const pages: PdfLine[][] = [];
  const failures: unknown[] = [];
  let isEmpty = true;
  let picturesInRow = 0;
  let hasScans = false;
  for (let number = 1; number <= document.numPages; number += 1) {
    try {
      const page = await document.getPage(number);
      const startedAt = performance.now();
      const lines = pdfLines(await endsWithin(LONGEST_PAGE_MS, page.getTextContent()));
      const letters = lines.reduce((sum, { text }) => sum + text.length, 0);
      let isPicture = false;
      if (letters < MIN_PDF_CHARS_PER_PAGE && (isEmpty || letters === 0) && !hasScans) {
        const { least, times, most } = LONGEST_DRAWING;
        const longest = Math.min(most, least + times * (performance.now() - startedAt));
        isPicture = await endsWithin(longest, showsSomething(page));
      }
      isEmpty &&= letters < MIN_PDF_CHARS_PER_PAGE && !isPicture;
      picturesInRow = isPicture && letters === 0 ? picturesInRow + 1 : 0;
      hasScans ||= picturesInRow === SCANNED_PAGES;
      pages.push(lines);
      page.cleanup();
    } catch (err) {
      if (err instanceof EndlessPageError) throw err;
      failures.push(err);
      pages.push([]);
      if (failures.length <= MOST_LOGGED) clientLogger.warn("pdf page read failed", err, { page: number });
    }
    if (isEmpty && number === EMPTY_PAGES) return { pages, isDamaged: failures.length > 0, isEmpty };
  }
  if (failures.length > 0 && failures.length === pages.length) throw failures[0];
  return { pages, isDamaged: failures.length > 0 || hasScans, isEmpty: false };
}

export class EndlessPageError extends Error {
  override readonly name = "EndlessPageError";
}

/** Pages may draw others in themselves over and over, or unpack to more than the memory holds. */
function endsWithin<Result>(ms: number, reading: Promise<Result>): Promise<Result> {
  const { promise: late, reject } = Promise.withResolvers<never>();
  const timer = setTimeout(() => reject(new EndlessPageError("a page of the PDF doesn't end")), ms);
  return Promise.race([reading, late]).finally(() => clearTimeout(timer));
}

/** Pictures aren't loaded here. What is left of them is that something was to be moved into its place. */
async function showsSomething(page: PDFPageProxy): Promise<boolean> {
  const { OPS } = await import("pdfjs-dist");
  const shows = new Set(
    Object.entries(OPS).flatMap(([name, code]) => (/^(?:transform|paint|show|shading|const)/.test(name) ? code : [])),
  );
  const { fnArray } = await page.getOperatorList();
  return fnArray.some((operator) => shows.has(operator));
}
