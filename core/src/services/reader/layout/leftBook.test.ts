// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import type { Book } from "#core/data/backend/records/books.ts";
import { loadSqliteHost } from "#core/data/sqlite/loadSqliteHost.ts";
import { installMemoryDatabase } from "#core/data/sqlite/testing/memoryBridge.ts";
import { enrichText } from "#core/text/enrichment/enrichText.ts";
import { setStorageProviders } from "#core/text/search/storageProviders.ts";
import { SqliteSentenceStore } from "#core/text/storage/SqliteSentenceStore.ts";
import { useReaderStore } from "../useReaderStore.ts";
import { loadPaginationForBook } from "./loadPaginationForBook.ts";

const fonts = Promise.withResolvers<void>();
const askForFonts = vi.fn(() => fonts.promise);
vi.mock("./loadFontsAhead.ts", () => ({ bookFontLoader: () => askForFonts }));
// Nothing is drawn here, so nothing can be measured.
vi.mock("#core/text/pagination/layOutText.ts", () => ({
  async *layOutText({
    text,
    cache,
    layoutKey,
  }: Parameters<typeof import("#core/text/pagination/layOutText.ts").layOutText>[0]) {
    cache.beginCompute(layoutKey);
    const sentences = [...enrichText(text.rawContent, { stored: [], manual: [] })]
      .flat()
      .map((sentence, sentenceIdx) => ({ ...sentence, contentHash: "h", sentenceIdx, pageNumber: 1 }));
    for (const sentence of sentences) cache.appendSentence(sentence);
    yield { pageNumber: 1, firstSentenceIdx: 0, rawStart: 0, sentences };
  },
}));

test("a book that is left while its fonts load doesn't show up in the next", async () => {
  const memory = installMemoryDatabase();
  setStorageProviders({ sentenceStore: new SqliteSentenceStore(loadSqliteHost) });
  vi.spyOn(console, "info").mockReturnValue();
  const open = (id: string) =>
    useReaderStore.getState().setBook({ id, contentHash: id, content: `${id} one.`, language: "en" } as Book);
  open("Anna");
  const layoutKey = { fontSize: 20, pageWidth: 600, pageHeight: 800, fontFamily: "" };
  const layout = loadPaginationForBook({ layoutKey, pageElement: document.createElement("div") });
  await expect.poll(() => askForFonts).toHaveBeenCalled();
  open("Berta");
  fonts.resolve();
  await layout;
  expect(useReaderStore.getState().currentPage).toBeNull();
  memory.close();
});
