import type { PDFDocumentProxy } from "pdfjs-dist";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { TocEntry } from "#core/data/backend/records.ts";

type OutlineItem = Awaited<ReturnType<PDFDocumentProxy["getOutline"]>>[number];

/** The document's own table of contents. `pages` are the texts of the pages, `starts` their offsets in the book. */
export async function pdfOutlineToc(
  document: PDFDocumentProxy,
  pages: readonly string[],
  starts: readonly number[],
): Promise<TocEntry[] | undefined> {
  const entries: TocEntry[] = [];
  const walk = async (items: readonly OutlineItem[], level: number) => {
    for (const { title: source, dest, items: children } of items) {
      const title = source.trim();
      if (title !== "") {
        const page = await pdfOutlineDestPage(document, dest);
        const offset = page === undefined ? {} : { charOffset: (starts[page] ?? 0) + findTitle(pages[page], title) };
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

/** Where the page shows the title: a chapter may begin below a running head or in the middle of the page. */
function findTitle(page: string | undefined, title: string): number {
  const pattern = title.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&").replace(/\s+/g, "\\s+");
  return Math.max(0, page?.search(new RegExp(pattern, "i")) ?? 0);
}
