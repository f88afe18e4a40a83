// @vitest-environment happy-dom
import { act } from "react";
import { expect, test, vi } from "vitest";
import { useBookPrefsStore } from "#core/reader/preferences/useBookPrefsStore.ts";
import { useReadingPrefsStore } from "#core/reader/preferences/useReadingPrefsStore.ts";
import { openPage } from "#core/reader/testing/openPage.ts";
import { setInteractionMode } from "#core/reader/useInteractionModeStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { chatPassageFor } from "#core/study/chat/useChatPassageStore.ts";
import { observeSizes } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { ChatPassage } from "../chat/ChatPassage.ts";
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
  observeSizes();
  useReadingPrefsStore.setState({ status: "ready" });
  useBookPrefsStore.setState({ status: "ready" });
  const page = openPage("Im Wald am See.");
  useReaderStore.getState().setCurrentPage(page);
  await showScreen(
    <>
      <ReaderPageParagraphs />
      <Selection />
      <ChatPassage />
    </>,
  );
  select("Wald");
  expect(passage).toMatchObject({ text: "Wald", rawRange: { rawStart: 3, rawEnd: 7 } });
  act(() => useReaderStore.getState().setCurrentPage({ ...page, pageNumber: 2 }));
  expect(passage).toBeNull();
  // The chat can still be asked about the passage.
  expect(chatPassageFor("local_a")).toBe("Wald");
  // When a new layout puts the same text on the page, it is still selected.
  await expect.poll(() => act(async () => passage)).toMatchObject({ text: "Wald" });
  setInteractionMode("ink", "test");
  select("See");
  expect(passage).toBeNull();
  setInteractionMode("reading", "test");
  // A finger's selection is there only some time after the finger is gone.
  document.dispatchEvent(new Event("touchend"));
  await expect.poll(() => act(async () => passage)).toMatchObject({ text: "See" });
  vi.unstubAllGlobals();
});
