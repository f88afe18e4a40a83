import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { BookDetail } from "../backend/records.ts";
import { adoptMirror } from "../mirror/adoptMirror.ts";
import { setRepositories } from "../registry/repositories.ts";
import { installMemoryDatabase, type MemoryDatabase } from "../sqlite/testing/memoryBridge.ts";
import { openBook } from "./useReader.ts";
import { useReaderStore } from "./useReaderStore.ts";

let memory: MemoryDatabase;
let answers: Map<string, PromiseWithResolvers<BookDetail>>;

beforeEach(async () => {
  vi.spyOn(console, "info").mockReturnValue();
  memory = installMemoryDatabase();
  await adoptMirror({ id: "ann", isGuest: false });
  answers = new Map(["local_a", "local_b"].map((id) => [id, Promise.withResolvers()]));
  const loadDetail = (id: string) => answers.get(id)?.promise;
  setRepositories({ books: { loadDetail } as never });
});
afterEach(() => memory.close());

const detailOf = (id: string) => ({
  book: { id, language: "de", content: `Text of ${id}` } as BookDetail["book"],
  toc: [],
  progress: null,
});

test.each([
  ["local_a", "local_b"],
  ["local_b", "local_a"],
])("of two books opened in quick succession the second is shown, though %s arrives first", async (...order) => {
  const first = new AbortController();
  const opening = [openBook("local_a", first.signal)];
  first.abort();
  opening.push(openBook("local_b", new AbortController().signal));
  for (const id of order) answers.get(id)?.resolve(detailOf(id));
  await Promise.all(opening);
  expect(useReaderStore.getState()).toMatchObject({
    rawContent: "Text of local_b",
    loading: false,
    // Known to be none: the pages can be laid out.
    serverAnchorText: null,
    serverRawStart: null,
  });
});
