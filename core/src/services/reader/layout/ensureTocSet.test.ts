import { afterEach, expect, test, vi } from "vitest";
import { enrichmentAnswerer } from "#core/text/enrichment/enrichmentMessages.ts";
import { useReaderStore } from "../useReaderStore.ts";
import { ensureTocSet } from "./ensureTocSet.ts";

afterEach(() => void vi.unstubAllGlobals());

test("a book has its chapters, but none of one that was left while they were looked for", async () => {
  vi.spyOn(console, "info").mockReturnValue();
  vi.stubGlobal(
    "Worker",
    class {
      onmessage?: (message: object) => void;
      postMessage = enrichmentAnswerer((data) => this.onmessage?.({ data }));
      terminate() {}
    },
  );
  const titles = () => useReaderStore.getState().toc.map(({ title }) => title);
  const chapters = { stored: [{ title: "Eins", level: 1, charOffset: 0 }], manual: [] };
  const leaving = new AbortController();
  const late = ensureTocSet("Eins\n\nEs regnete.", chapters, leaving.signal);
  leaving.abort();
  await late;
  expect(titles()).toEqual([]);
  await ensureTocSet("Eins\n\nEs regnete.", chapters, new AbortController().signal);
  expect(titles()).toEqual(["Eins"]);
});
