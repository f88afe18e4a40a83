// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { click } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { VocabularyDrawerList } from "./VocabularyDrawerList.tsx";

test("a word leads to its place, and goes at the second press on its own button", async () => {
  const entries = ["Regen", "Wald"].map((word) => ({ id: word, word, baseForm: null, meaning: `the ${word}` }));
  const [onOpen, onDelete] = [vi.fn(), vi.fn()];
  await showScreen(
    <VocabularyDrawerList
      loading={false}
      entries={entries}
      source={({ word }) => (word === "Wald" ? { label: "Nebel", gone: true } : null)}
      onOpen={onOpen}
      onDelete={onDelete}
    />,
    "/",
  );
  const rows = [...document.querySelectorAll<HTMLElement>("[data-testid=vocab-item]")];
  expect(rows.map((row) => row.querySelector("[data-gone]")?.textContent)).toEqual([undefined, "Nebel"]);
  const buttons = (row: number) => [...(rows[row]?.querySelectorAll("button") ?? [])];
  click(buttons(1)[0]!);
  expect(onOpen.mock.calls).toEqual([[entries[1]]]);
  for (const row of [0, 1, 1]) click(buttons(row).at(-1)!);
  expect(onDelete.mock.calls).toEqual([["Wald"]]);
});
