import type { PDFDocumentProxy } from "pdfjs-dist";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { TocEntry } from "#core/data/backend/records/books.ts";
import { chapterStart, paragraphStart } from "../chapterStart.ts";

type OutlineItem = Awaited<ReturnType<PDFDocumentProxy["getOutline"]>>[number];

/** The document's own table of contents. `starts` are the offsets of its pages in the text. */
export async function pdfOutlineToc(
  document: PDFDocumentProxy,
  text: string,
  starts: readonly number[],
): Promise<TocEntry[] | undefined> {
  const entries: TocEntry[] = [];
  /** The letters of the page that the last entry is on, where the next ones may be as well. */
  let latest: { page: number; letters: Letters } | undefined;
  const lettersOfPage = (page: number) => {
    if (latest?.page !== page) latest = { page, letters: lettersOf(text.slice(starts[page], starts[page + 1])) };
    return latest.letters;
  };
  const walk = async (items: readonly OutlineItem[], level: number) => {
    for (const { title: source, dest, items: children } of items) {
      const title = source.trim();
      if (title !== "") {
        const page = await pdfOutlineDestPage(document, dest);
        const offset =
          page === undefined ? {} : { charOffset: findHeading(text, title, starts[page], lettersOfPage(page)) };
        entries.push({ title, level, ...offset });
      }
      await walk(children, level + 1);
    }
  };
  try {
    await walk((await document.getOutline()) ?? [], 1);
  } catch (err) {
    clientLogger.warn("pdf outline read failed", err);
    return undefined;
  }
  return entries.length > 0 ? entries : undefined;
}

async function pdfOutlineDestPage(document: PDFDocumentProxy, dest: OutlineItem["dest"]): Promise<number | undefined> {
  try {
    const target = typeof dest === "string" ? await document.getDestination(dest) : dest;
    const [page] = target ?? [];
    // Most name the page's object, a few its number.
    if (typeof page === "number") return page;
    return page ? await document.getPageIndex(page) : undefined;
  } catch (err) {
    clientLogger.warn("pdf outline dest resolve failed", err);
    return undefined;
  }
}

const LONGEST_LABEL = 20;

/**
 * Where the page shows the title, with the number or the label that it may have: a chapter may begin in the middle of a
 * page. Letters alone are compared, since titles are often set with other blanks, quotes and hyphens.
 */
function findHeading(text: string, title: string, pageStart = 0, { letters, offsets }: Letters): number {
  const wanted = lettersOf(title).letters;
  const found: number[] = [];
  for (let at = wanted ? letters.indexOf(wanted) : -1; at >= 0; at = letters.indexOf(wanted, at + 1)) {
    found.push(pageStart + (offsets[at] ?? 0));
  }
  const headings = found
    .map((at) => paragraphStart(text, at))
    .filter((start, at) => (found[at] ?? 0) - start < LONGEST_LABEL);
  const [heading = found[0] ?? pageStart] = headings;
  return chapterStart(text, heading, pageStart);
}

/** The letters and digits of a text, in lower case, and where in it they stand. */
interface Letters {
  letters: string;
  offsets: number[];
}

function lettersOf(text: string): Letters {
  const offsets: number[] = [];
  let letters = "";
  for (const { 0: character, index } of text.matchAll(/[\p{L}\p{N}]/gu)) {
    const plain = character.normalize("NFKC").toLowerCase();
    letters += plain;
    for (let unit = 0; unit < plain.length; unit += 1) offsets.push(index);
  }
  return { letters, offsets };
}
