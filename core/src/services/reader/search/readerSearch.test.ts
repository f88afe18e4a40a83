import { expect, test, vi } from "vitest";
import { getSearchIndexClient, type SearchableBook } from "#core/text/search/SearchIndexClient.ts";
import { useReaderStore } from "../useReaderStore.ts";
import { getDesktopSearchService } from "./readerSearch.ts";

test("what is found has its page of now, and a book that was closed can't be searched", async () => {
  const client = getSearchIndexClient();
  vi.spyOn(client, "open").mockResolvedValue();
  vi.spyOn(client, "index").mockResolvedValue();
  vi.spyOn(client, "isReady").mockReturnValue(true);
  vi.spyOn(client, "search").mockResolvedValue([{ firstSentenceIdx: 7 }] as never);
  const search = getDesktopSearchService();
  const isReady = () => useReaderStore.getState().searchIndexReady;
  await search.attachToBook({ bookId: "b" } as SearchableBook);
  expect(isReady()).toBe(true);
  const pages = [0, 5, 10].map((firstSentenceIdx, at) => ({ pageNumber: at + 1, firstSentenceIdx, rawStart: at * 50 }));
  const found = [];
  for (const repaginating of [false, true]) {
    useReaderStore.setState({ pageIndex: { pages }, paginationState: "ready", repaginating });
    found.push((await search.query("b", "Wald"))[0]?.firstPage);
  }
  expect(found).toEqual([2, null]);
  search.detach();
  expect([isReady(), await search.query("b", "Wald")]).toEqual([false, []]);
});
