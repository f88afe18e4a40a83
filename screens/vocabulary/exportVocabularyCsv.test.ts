// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import type { VocabularyEntry } from "#core/data/backend/records/vocabulary.ts";
import { openPage } from "#core/reader/testing/openPage.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { exportVocabularyCsv } from "./exportVocabularyCsv.ts";

test("a spreadsheet gets the words with their chapters, in letters that it can read", async () => {
  vi.spyOn(console, "info").mockReturnValue();
  const text = "Eins.\n\nÜber Nacht.";
  openPage(text);
  useReaderStore.setState({ toc: [{ title: "Erstes", level: 1, sentenceIndex: 1, rawStart: 0 }] as never });
  const saved = vi.spyOn(URL, "createObjectURL").mockReturnValue("blob:a");
  const word = { id: "1", word: "Über", baseForm: null, meaning: "over", rawStart: text.indexOf("Über") };
  await exportVocabularyCsv([word as VocabularyEntry]);
  const file = new Uint8Array(await (saved.mock.lastCall![0] as Blob).arrayBuffer());
  expect([...file.slice(0, 3)]).toEqual([0xef, 0xbb, 0xbf]);
  expect(new TextDecoder().decode(file).split("\n")[1]).toBe('"Über","","over","Erstes"');
});
