import { analytics } from "#core/base/analytics/analytics.ts";
import {
  BookmarkAdd,
  BookmarkAddFail,
  BookmarkJump,
  BookmarkRemove,
  BookmarkRemoveFail,
} from "#core/base/analytics/analyticsEvents.ts";
import { ioFailReason } from "#core/base/analytics/buckets.ts";
import { httpStatusOf } from "#core/base/http/HttpError.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { Bookmark, BookmarkCreateBody } from "#core/data/backend/records/notes.ts";
import { getBookmarksRepository } from "#core/data/repositories.ts";
import { type PageIndex, pageByRawOffset } from "#core/text/pages/pages.ts";
import { authorsText } from "#core/text/sentences/authorsMarks.ts";
import { sentenceAtRawOffset } from "#core/text/sentences/sentences.ts";
import { isBookOpen } from "../isBookOpen.ts";
import { ANCHOR_TEXT_MAX } from "../position/AnchorService.ts";
import type { ReaderState } from "../readerState.ts";
import { showReaderToast } from "../showReaderToast.ts";
import { tellUnsaved } from "../tellUnsaved.ts";
import { useReaderStore } from "../useReaderStore.ts";
import { withChangesSince } from "../withChangesSince.ts";

/** None of the functions in this file ever fails: a toast tells of what goes wrong. */

export async function loadBookmarks(bookId: string): Promise<void> {
  const { bookmarks: before } = useReaderStore.getState();
  useReaderStore.setState({ bookmarksLoading: true });
  const answer = await fetchBookmarks(bookId);
  if (!isBookOpen(bookId)) return;
  useReaderStore.setState({ bookmarksLoading: false });
  const { bookmarks: now, setBookmarks } = useReaderStore.getState();
  if (answer) setBookmarks(withChangesSince(before, answer, now));
  else showReaderToast("toast.bookmarkLoadFailed");
}

export type BookmarkPlace = Omit<BookmarkCreateBody, "label">;

/**
 * Where the reader is now. To be asked before a label is written, since the page may turn meanwhile, as when the book
 * is read aloud.
 */
export function readerPlace(): BookmarkPlace {
  const { currentPage, anchorService } = useReaderStore.getState();
  const rawStart = anchorService?.rawStart() ?? null;
  const sentence = rawStart === null ? null : sentenceAtRawOffset(currentPage?.sentences ?? [], rawStart);
  const anchorText = sentence ? authorsText(sentence).trim() : anchorService?.current().text;
  return {
    page: currentPage?.pageNumber ?? 1,
    ...(anchorText && { anchorText: anchorText.slice(0, ANCHOR_TEXT_MAX) }),
    ...(rawStart !== null && { rawStart }),
  };
}

/** Bookmarks a place. False when it couldn't be stored, or while another bookmark is being stored. */
export async function addBookmark(label: string, place = readerPlace()): Promise<boolean> {
  const { book, bookmarkSaving, setBookmarkSaving } = useReaderStore.getState();
  if (!book || bookmarkSaving) return false;
  if (label === "" && isMarked(place)) return true;
  setBookmarkSaving(true);
  try {
    const { bookmark } = await getBookmarksRepository().create(book.id, { ...place, ...(label && { label }) });
    analytics.track(BookmarkAdd, { labeled: label !== "" });
    if (isBookOpen(book.id)) useReaderStore.getState().addBookmark(bookmark);
    return true;
  } catch (error) {
    const status = httpStatusOf(error);
    analytics.track(BookmarkAddFail, { reason: ioFailReason(status) });
    clientLogger.report.error("[bookmarkOps] create non-ok", error, { bookId: book.id, status });
    void tellUnsaved(book.id, "toast.bookmarkSaveFailed");
    return false;
  } finally {
    if (isBookOpen(book.id)) setBookmarkSaving(false);
  }
}

/** Whether the page has a bookmark already. Another computer may have set one since the page was shown. */
function isMarked({ page, rawStart }: BookmarkPlace): boolean {
  const { bookmarks, pageIndex } = useReaderStore.getState();
  if (rawStart === undefined || !pageIndex?.pages.length) return false;
  const pageHere = bookmarkPage({ page, rawStart }, pageIndex);
  return bookmarks.some((bookmark) => bookmark.rawStart !== null && bookmarkPage(bookmark, pageIndex) === pageHere);
}

export async function deleteBookmark(id: string): Promise<void> {
  try {
    await getBookmarksRepository().deleteById(id);
    analytics.track(BookmarkRemove);
    useReaderStore.getState().removeBookmark(id);
  } catch (error) {
    const status = httpStatusOf(error);
    analytics.track(BookmarkRemoveFail, { reason: ioFailReason(status) });
    clientLogger.report.error("[bookmarkOps] delete non-ok", error, { id, status });
    showReaderToast("toast.bookmarkDeleteFailed");
  }
}

/** The bookmark on the page that is shown. */
export function selectCurrentBookmark({ bookmarks, currentPage, anchorService }: ReaderState): Bookmark | undefined {
  if (!currentPage) return undefined;
  const anchorText = anchorService?.current().text;
  return bookmarks.find((bookmark) => {
    // A bookmark without a place is found by the words of the page. Otherwise these tell nothing, since several pages
    // can begin with the same ones.
    if (bookmark.rawStart === null) return !!anchorText && bookmark.anchorText === anchorText;
    return bookmark.rawStart >= currentPage.rawStart && bookmark.rawStart < currentPage.rawEnd;
  });
}

export function goToBookmark(bookmark: Bookmark): void {
  const { pageIndex, goToPage } = useReaderStore.getState();
  const page = bookmarkPage(bookmark, pageIndex);
  analytics.track(BookmarkJump);
  clientLogger.info("[useReaderNavigation] goToBookmark", {
    bookmarkId: bookmark.id,
    bookmarkPage: bookmark.page,
    bookmarkRawStart: bookmark.rawStart,
    resolvedPage: page,
    pageIndexLen: pageIndex?.pages.length ?? 0,
  });
  void goToPage(page);
}

/** The bookmark's page in the present layout; while that isn't known, the page that was stored. */
export function bookmarkPage(
  { rawStart, page }: Pick<Bookmark, "rawStart" | "page">,
  pageIndex: PageIndex | null,
): number {
  return rawStart === null || !pageIndex?.pages.length ? page : pageByRawOffset(pageIndex, rawStart);
}

async function fetchBookmarks(bookId: string): Promise<Bookmark[] | null> {
  try {
    return (await getBookmarksRepository().listByBook(bookId)).bookmarks;
  } catch (error) {
    clientLogger.report.error("[bookmarkOps] load non-ok", error, { bookId, status: httpStatusOf(error) });
    return null;
  }
}
