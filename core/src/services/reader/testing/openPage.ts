import type { Book } from "#core/data/backend/records/books.ts";
import { enrichText } from "#core/text/enrichment/enrichText.ts";
import { buildPage, type Page } from "#core/text/pages/pages.ts";
import type { PageMemCache } from "#core/text/storage/PageMemCache.ts";
import { useReaderStore } from "../useReaderStore.ts";

/** Opens a German book of a single page. */
export function openPage(text: string, bookId = "local_a"): Page {
  const sentences = [...enrichText(text, { stored: [], manual: [] })]
    .flat()
    .map((sentence, sentenceIdx) => ({ ...sentence, sentenceIdx, contentHash: "h", pageNumber: 1 }));
  const page = buildPage(1, sentences, 20);
  const sentenceReader: Partial<PageMemCache> = {
    state: () => "ready",
    awaitReady: async () => {},
    getAllSentences: async () => sentences,
  };
  useReaderStore.getState().setBook({ id: bookId, title: "Im Wald", language: "de", content: text } as Book);
  useReaderStore.setState({
    currentPage: page,
    pageIndex: { pages: [{ pageNumber: 1, firstSentenceIdx: 0, rawStart: 0 }] },
    isTocKnown: true,
    sentenceReader: sentenceReader as PageMemCache,
    paginationState: "ready",
  });
  return page;
}
