// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { click } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { VocabularyDrawerList } from "./VocabularyDrawerList.tsx";

test("whoever has no words is told so once that is known", async () => {
  const none = { entries: [], source: () => null, onOpen: vi.fn(), onDelete: vi.fn() };
  const said = async (loading: boolean) => {
    document.body.replaceChildren();
    await showScreen(<VocabularyDrawerList {...none} loading={loading} />);
    return document.querySelector(".vocabulary-list-empty") !== null;
  };
  expect([await said(true), await said(false)]).toEqual([false, true]);
});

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
  const said = () => rows.map((_row, at) => buttons(at).at(-1)!.title);
  const [before] = said();
  click(buttons(0).at(-1)!);
  expect(said()).toEqual([expect.not.stringMatching(`^${before}$`), before]);
  for (const _press of [1, 2]) click(buttons(1).at(-1)!);
  expect(onDelete.mock.calls).toEqual([["Wald"]]);
});
