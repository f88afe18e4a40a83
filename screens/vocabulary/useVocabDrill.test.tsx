// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { setRepositories } from "#core/data/repositories.ts";
import { render, settle } from "#design/testing/render.ts";
import { useVocabDrill } from "./useVocabDrill.ts";

function Words({ page }: { page: number }) {
  return useVocabDrill("b", page, 20)
    .entries.map(({ word }) => word)
    .join(" ");
}

test("of a list that comes whole, as it does offline, each page shows its own words", async () => {
  vi.spyOn(console, "info").mockReturnValue();
  const entries = Array.from({ length: 30 }, (_, at) => ({ id: `w${at}`, word: `w${at}`, posCategory: "noun" }));
  const vocabulary = { listByBook: async () => ({ entries, total: 30 }), summary: async () => ({ books: [] }) };
  setRepositories({ vocabulary: vocabulary as never });
  render(<Words page={2} />);
  await settle();
  expect(document.body.textContent.split(" ")).toHaveLength(10);
});
