import type { PDFDocumentProxy } from "pdfjs-dist";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { LockedFileError, NoTextFoundError } from "../importErrors.ts";
import { leadsIntoText } from "../leadsIntoText.ts";
import type { ParsedBook } from "../parsedBook.ts";
import { joinPdfPages } from "./joinPdfPages.ts";
import { openPdf } from "./openPdf.ts";
import { pdfOutlineToc } from "./pdfOutline.ts";
import { EndlessPageError, MIN_PDF_CHARS_PER_PAGE, readPages } from "./readPages.ts";
import { withoutRunningHeads } from "./withoutRunningHeads.ts";

/** Some fonts don't tell which letters they draw: blanks and others then come out as characters without a meaning. */
const MEANINGLESS = /(?!\s)[\p{Cc}\p{Co}\p{Cn}\uFFFD]/gu;
const MOST_MEANINGLESS = 0.05;

const withoutPictures = (bytes: Uint8Array) => openPdf(bytes, 0);

export async function parsePdf(bytes: Uint8Array, { open = withoutPictures } = {}): Promise<ParsedBook> {
  const document = await open(bytes).catch((error: unknown) => {
    const isLocked = error instanceof Error && error.name === "PasswordException";
    throw isLocked ? new LockedFileError("the PDF needs a password") : error;
  });
  let isBusy = false;
  try {
    const { pages, isDamaged, isEmpty } = await readPages(document);
    if (isEmpty) throw new NoTextFoundError();
    const { text: drawn, starts } = joinPdfPages(withoutRunningHeads(pages));
    const text = (drawn.match(MEANINGLESS)?.length ?? 0) > drawn.length * MOST_MEANINGLESS ? "" : drawn;
    const perPage = text.replace(/\s+/g, "").length / Math.max(1, pages.length);
    clientLogger.info("pdf text extraction", {
      chars: text.trim().length,
      pages: pages.length,
      perPage: Math.round(perPage),
    });
    const book = { text, ...(await pdfMetadata(document)) };
    if (perPage < MIN_PDF_CHARS_PER_PAGE) throw new NoTextFoundError(undefined, book);
    const toc = await pdfOutlineToc(document, text, starts);
    return { ...book, ...(isDamaged && { isDamaged }), toc: toc && leadsIntoText(toc, text) ? toc : undefined };
  } catch (error) {
    isBusy = error instanceof EndlessPageError;
    throw error;
  } finally {
    const closing = document.loadingTask.destroy();
    // The reader only answers once it has read what it was asked for.
    if (!isBusy) await closing;
  }
}

async function pdfMetadata(document: PDFDocumentProxy): Promise<Pick<ParsedBook, "title" | "author">> {
  try {
    const { info } = await document.getMetadata();
    const { Title, Author } = info as { Title?: unknown; Author?: unknown };
    const textOf = (value: unknown) => (typeof value === "string" && value.trim()) || undefined;
    return { title: textOf(Title), author: textOf(Author) };
  } catch (err) {
    clientLogger.warn("pdf metadata read failed", err);
    return {};
  }
}
