// @vitest-environment happy-dom
import { act } from "react";
import { expect, test, vi } from "vitest";
import { useBookPrefsStore } from "#core/reader/preferences/useBookPrefsStore.ts";
import { useReadingPrefsStore } from "#core/reader/preferences/useReadingPrefsStore.ts";
import { openPage } from "#core/reader/testing/openPage.ts";
import { setInteractionMode } from "#core/reader/useInteractionModeStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { ReaderPageParagraphs } from "../frame/ReaderPageParagraphs.tsx";
import { type PendingPassage, useTextSelection } from "./useTextSelection.ts";

let passage: PendingPassage | null;
function Selection() {
  passage = useTextSelection().pending;
  return null;
}

const select = (word: string) =>
  act(() => {
    const element = document.querySelector(`[data-word="${word}"]`)!;
    getSelection()?.selectAllChildren(element);
    document.dispatchEvent(new Event("selectionchange"));
  });

test("a selected passage is offered until its page is turned, and never while the pen is up", async () => {
  vi.spyOn(console, "info").mockReturnValue();
  useReadingPrefsStore.setState({ status: "ready" });
  useBookPrefsStore.setState({ status: "ready" });
  const page = openPage("Im Wald am See.");
  useReaderStore.getState().setCurrentPage(page);
  await showScreen(
    <>
      <ReaderPageParagraphs />
      <Selection />
    </>,
  );
  select("Wald");
  expect(passage).toMatchObject({ text: "Wald", rawRange: { rawStart: 3, rawEnd: 7 } });
  act(() => useReaderStore.getState().setCurrentPage({ ...page, pageNumber: 2 }));
  expect(passage).toBeNull();
  setInteractionMode("ink", "test");
  select("See");
  expect(passage).toBeNull();
  setInteractionMode("reading", "test");
});
