// @vitest-environment happy-dom
import { act } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { installMemoryDatabase, type MemoryDatabase } from "#core/data/sqlite/testing/memoryBridge.ts";
import { HybridManualTocRepository } from "#core/data/toc/HybridManualTocRepository.ts";
import { useTocEditStore } from "#core/reader/contents/useTocEditStore.ts";
import { openPage } from "#core/reader/testing/openPage.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { byTestId, click, press, render, settle, type } from "#design/testing/render.ts";
import { controlNames } from "#screens/testing/controlNames.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { TocEditBar } from "./TocEditBar.tsx";
import { TocEditRows } from "./TocEditRows.tsx";
import { TocPanel } from "./TocPanel.tsx";

let memory: MemoryDatabase;
beforeEach(() => {
  memory = installMemoryDatabase();
});
afterEach(() => memory.close());

test("a chapter gets no empty name, and its old one back when the new one is given up", async () => {
  openPage("Eins. Zwei.");
  await showScreen(<TocEditRows />);
  act(() => {
    useTocEditStore.getState().enter([]);
    useTocEditStore.getState().addFromSelection(6, "Zwei");
  });
  const rename = (text: string, end: () => void) => {
    click(byTestId("toc-entry-rename"));
    type(byTestId<HTMLInputElement>("toc-entry-title"), text);
    end();
    return byTestId("toc-entry-label").textContent;
  };
  const key = (name: string) => () => press(byTestId("toc-entry-title"), name);
  const names = [
    rename("Drei", key("Escape")),
    rename(" ", key("Enter")),
    rename("Vier", key("Enter")),
    rename("Fünf", () => click(byTestId("toc-entry-rename-ok"))),
  ];
  expect(names).toEqual(["Zwei", "Zwei", "Vier", "Fünf"]);
});

test("chapters stand as in the text, and the reader's own go down to the third level and up again", async () => {
  openPage("Eins. Zwei. Drei.");
  const pages = [0, 6, 12].map((rawStart, at) => ({ pageNumber: at + 1, firstSentenceIdx: at, rawStart }));
  useReaderStore.setState({ pageIndex: { pages } });
  await showScreen(<TocEditRows />);
  act(() => {
    const { enter, addFromSelection } = useTocEditStore.getState();
    enter([]);
    addFromSelection(12, "Drei");
    addFromSelection(0, "Eins");
    addFromSelection(6, "Zwei");
  });
  const all = (testId: string) => [...document.querySelectorAll<HTMLElement>(`[data-testid=${testId}]`)];
  const rows = [...document.querySelectorAll("[data-instance=toc-entry]")].map(({ textContent }) => textContent);
  // Each row has its page, and its level between two buttons.
  expect(rows).toEqual(["EinsAdded1‹1›", "ZweiAdded2‹1›", "DreiAdded3‹1›"]);
  click(all("toc-entry-indent")[1]!);
  const levelAfter = (step: "indent" | "outdent") => {
    click(all(`toc-entry-${step}`)[2]!);
    const isAtEnd = all(`toc-entry-${step}`)[2]!.dataset.end === "true";
    return [useTocEditStore.getState().draft.find(({ title }) => title === "Drei")?.level, isAtEnd];
  };
  // Whatever was added can be taken away again.
  click(all("toc-entry-delete")[0]!);
  expect(all("toc-entry-label").map(({ textContent }) => textContent)).toEqual(["Zwei", "Drei"]);
  act(() => useTocEditStore.getState().addFromSelection(0, "Eins"));
  const levels = (["indent", "indent", "outdent", "outdent"] as const).map(levelAfter);
  expect(levels).toEqual([
    [2, false],
    [3, true],
    [2, false],
    [1, true],
  ]);
});

test("a chapter that was found by the program is hidden and shown again, but not taken out", async () => {
  openPage("Eins. Zwei.");
  await showScreen(
    <>
      <TocPanel />
      <TocEditBar />
    </>,
  );
  const found = { key: "a", persistedId: null, rawStart: 0, title: "Eins", level: 1, auto: true, hidden: false };
  act(() => useTocEditStore.getState().enter([found]));
  const states = [1, 2].map(() => {
    click(byTestId("toc-entry-hide"));
    const said = [".toc-editing-note", "[data-testid=drawer-header]", ".floating-bar-badge"].map(
      (part) => document.querySelector(part)?.textContent,
    );
    return [useTocEditStore.getState().draft[0]?.hidden, byTestId("toc-entry-hide").title, ...said];
  });
  expect(states).toEqual([
    [true, "Restore", "0 added, 1 hidden, 0 edited — not saved yet.", "Contents0 chapters", "+0 · −1 · ✎0"],
    [false, "Hide from contents", "No changes yet.", "Contents1 chapter", undefined],
  ]);
  // The chapters are being changed already, so that isn't offered.
  expect(document.querySelector("[data-testid=toc-edit-btn]")).toBeNull();
  expect(document.querySelector("[data-testid=toc-entry-delete]")).toBeNull();
});

test.each([
  ["gives up", "toc-cancel-btn", []],
  ["stores", "toc-save-btn", ["Zwei"]],
])("one button %s what was changed of the chapters", async (_what, button, stored) => {
  vi.spyOn(console, "info").mockReturnValue();
  const create = vi.spyOn(HybridManualTocRepository, "create").mockResolvedValue({ id: "c1" } as never);
  openPage("Eins. Zwei.");
  await showScreen(<TocEditBar />);
  act(() => {
    useTocEditStore.getState().enter([]);
    useTocEditStore.getState().addFromSelection(6, "Zwei");
  });
  expect(controlNames(document.body)).toEqual(["Cancel", "Save"]);
  expect(byTestId("toc-mark-prompt").textContent).toBe("Drag across text to add a chapter");
  click(byTestId(button));
  // While they are stored there is nothing to press.
  expect(document.querySelectorAll("[aria-busy=true]")).toHaveLength(2 * stored.length);
  await settle();
  expect(create.mock.calls.map(([{ title }]) => title)).toEqual(stored);
  expect(useTocEditStore.getState().editMode).toBe(false);
});

test("what was changed of the chapters and not saved goes with the reader's screen", async () => {
  const { rerender } = render(<TocEditBar />);
  act(() => useTocEditStore.getState().enter([]));
  expect(byTestId("toc-save-btn")).toBeTruthy();
  rerender(null);
  expect(useTocEditStore.getState().editMode).toBe(false);
});
