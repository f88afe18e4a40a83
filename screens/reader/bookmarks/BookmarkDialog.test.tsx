// @vitest-environment happy-dom
import { act } from "react";
import { beforeEach, expect, test, vi } from "vitest";
import type { Bookmark, BookmarkCreateBody } from "#core/data/backend/records/notes.ts";
import { setRepositories } from "#core/data/repositories.ts";
import { AnchorService } from "#core/reader/position/AnchorService.ts";
import { openPage } from "#core/reader/testing/openPage.ts";
import { useReaderDialogs } from "#core/reader/useReaderDialogs.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { byTestId, press, settle, type } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { BookmarkDialog } from "./BookmarkDialog.tsx";
import { ReaderBookmarkButton } from "./ReaderBookmarkButton.tsx";

const create = vi.fn(async (_bookId: string, body: BookmarkCreateBody) => ({
  bookmark: { id: "m1", ...body } as Bookmark,
}));

beforeEach(() => setRepositories({ bookmarks: { create } as never }));

test("a bookmark that can't be stored keeps its label, and marks the place where it was begun", async () => {
  const { currentPage } = { currentPage: openPage("Es war Nacht. Der Mond schien.") };
  const anchor = new AnchorService({ bookId: "local_a", reader: {} as never, rawContent: "" });
  anchor.hydrate("Der Mond schien.", 1, 14);
  useReaderStore.getState().setAnchorService(anchor);
  const close = vi.fn();
  await showScreen(<BookmarkDialog close={close} />);
  useReaderStore.setState({ currentPage: { ...currentPage, pageNumber: 2 } });
  anchor.hydrate("Es war Nacht.", 0, 0);
  const label = byTestId<HTMLInputElement>("bookmark-label-input");
  type(label, "Mond");
  create.mockRejectedValueOnce(new Error("disk full"));
  press(label, "Enter");
  await settle();
  expect([close.mock.calls.length, label.value]).toEqual([0, "Mond"]);
  press(label, "Enter");
  await settle();
  expect(close).toHaveBeenCalledOnce();
  const body = { label: "Mond", page: 1, rawStart: 14, anchorText: "Der Mond schien." };
  expect(create.mock.lastCall).toEqual(["local_a", body]);
});

test("the second half of a double click asks for no bookmark", async () => {
  openPage("Es war Nacht.");
  await showScreen(<ReaderBookmarkButton />);
  const press = (detail: number) => {
    const button = document.querySelector('[data-testid="add-bookmark-btn"], [data-instance="add-bookmark-btn"]')!;
    act(() => void button.dispatchEvent(new MouseEvent("click", { bubbles: true, detail })));
    return useReaderDialogs.getState().inputs.bookmark;
  };
  expect([press(2), press(1)]).toEqual([undefined, true]);
  useReaderDialogs.getState().close("bookmark");
});
