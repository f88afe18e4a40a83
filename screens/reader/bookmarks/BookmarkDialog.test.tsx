// @vitest-environment happy-dom
import { act } from "react";
import { beforeEach, expect, test, vi } from "vitest";
import type { Bookmark, BookmarkCreateBody } from "#core/data/backend/records/notes.ts";
import { setRepositories } from "#core/data/repositories.ts";
import { AnchorService } from "#core/reader/position/AnchorService.ts";
import { openPage } from "#core/reader/testing/openPage.ts";
import { useReaderDialogs } from "#core/reader/useReaderDialogs.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { keepPressesTogether } from "#design/interaction/keepPressesTogether.ts";
import { byTestId, click, doubleClick, press, settle, type } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { BookmarkDialog } from "./BookmarkDialog.tsx";
import { BookmarkList } from "./BookmarkList.tsx";
import { ReaderBookmarkButton } from "./ReaderBookmarkButton.tsx";

const create = vi.fn(async (_bookId: string, body: BookmarkCreateBody) => ({
  bookmark: { id: "m1", ...body } as Bookmark,
}));

const listByBook = vi.fn(async (_bookId: string) => ({ bookmarks: [] }));

beforeEach(() => setRepositories({ bookmarks: { create, listByBook } as never }));

test("a bookmark that can't be stored keeps its label, and marks the place where it was begun", async () => {
  const { currentPage } = { currentPage: openPage("Es war Nacht. Der Mond schien.") };
  const anchor = new AnchorService({ bookId: "local_a", reader: {} as never, rawContent: "" });
  anchor.hydrate("Der Mond schien.", 1, 14);
  useReaderStore.getState().setAnchorService(anchor);
  const close = vi.fn();
  await showScreen(<BookmarkDialog close={close} />);
  // The bookmarks are loaded anew, since another computer may have marked the page.
  expect(listByBook.mock.calls).toEqual([["local_a"]]);
  useReaderStore.setState({ currentPage: { ...currentPage, pageNumber: 2 } });
  anchor.hydrate("Es war Nacht.", 0, 0);
  const label = byTestId<HTMLInputElement>("bookmark-label-input");
  type(label, "Mond");
  press(label, "d");
  // This Enter only ends the choice of a Chinese word.
  press(label, "Enter", { isComposing: true });
  click(byTestId("bookmark-cancel-btn"));
  await settle();
  expect([create.mock.calls.length, close.mock.calls.length]).toEqual([0, 1]);
  close.mockClear();
  create.mockRejectedValueOnce(new Error("disk full"));
  press(label, "Enter");
  expect(byTestId("bookmark-save-btn").getAttribute("aria-busy")).toBe("true");
  await settle();
  expect([close.mock.calls.length, label.value]).toEqual([0, "Mond"]);
  press(label, "Enter");
  await settle();
  expect(close).toHaveBeenCalledOnce();
  const body = { label: "Mond", page: 1, rawStart: 14, anchorText: "Der Mond schien." };
  expect(create.mock.lastCall).toEqual(["local_a", body]);
});

test("a marked page loses its bookmark by a double click, too, which asks for no new one", async () => {
  keepPressesTogether();
  openPage("Es war Nacht.");
  await showScreen(<ReaderBookmarkButton />);
  const button = document.querySelector<HTMLElement>('[data-instance="add-bookmark-btn"]')!;
  click(button);
  expect(useReaderDialogs.getState().inputs.bookmark).toBe(true);
  useReaderDialogs.getState().close("bookmark");
  const deleteById = vi.fn(async () => {});
  setRepositories({ bookmarks: { deleteById } as never });
  act(() => useReaderStore.getState().addBookmark({ id: "m1", rawStart: 0 } as Bookmark));
  doubleClick(button);
  await settle();
  expect(deleteById.mock.calls).toEqual([["m1"]]);
  expect(useReaderDialogs.getState().inputs.bookmark).toBeUndefined();
  await settle();
});

test("the list of bookmarks marks the page's own, leads to the others, and closes behind them", async () => {
  const page = openPage("Es war Nacht. Der Mond schien.");
  const pages = [0, 14, 90].map((rawStart, at) => ({ pageNumber: at + 1, firstSentenceIdx: at, rawStart }));
  const bookmarks = [90, 0].map(
    (rawStart) =>
      ({
        id: `m${rawStart}`,
        bookId: "local_a",
        label: rawStart ? "Mond" : "",
        anchorText: "Es war Nacht. ".repeat(20),
        page: 9,
        rawStart,
        createdAt: "",
      }) as never,
  );
  const goToPage = vi.fn(async () => {});
  useReaderStore.setState({ pageIndex: { pages }, bookmarks, goToPage, activePanel: "bookmarks" });
  useReaderStore.setState({ currentPage: { ...page, rawStart: 0, rawEnd: 14 } });
  await showScreen(<BookmarkList loading bookmarks={[]} />);
  expect(document.querySelector("[data-testid=empty-state]")).toBeNull();
  await showScreen(<BookmarkList loading={false} bookmarks={[]} />);
  expect(byTestId("empty-state").textContent).toContain("No bookmarks");
  await showScreen(<BookmarkList loading={false} bookmarks={bookmarks} />);
  const rows = [...document.querySelectorAll<HTMLElement>("[data-instance=bookmark-item]")];
  expect(rows.map((row) => row.querySelector("[data-active]") !== null)).toEqual([false, true]);
  expect(rows.map((row) => row.textContent)).toEqual([
    expect.stringContaining("Mond"),
    // Only the beginning of a long passage is shown.
    expect.stringMatching(/^Page 1(Es war Nacht. ){5}Es war Nac\D*$/),
  ]);
  click(rows[0]!.querySelector<HTMLElement>("[data-testid=entry-row-open]")!);
  expect([goToPage.mock.lastCall, useReaderStore.getState().activePanel]).toEqual([[3], "none"]);
});
