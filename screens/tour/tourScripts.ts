import type { TourToken } from "#core/home/tour/tourScript.ts";
import type { TourStepKey } from "#core/home/tour/tourSteps.ts";
import { fieldValueOf, findVisible } from "#design/tour/pageDriver.ts";
import { markDemoWord, selectSentence, showLookupStep, waitPageSettled } from "./readerScripts.ts";
import { openStarterBook, TOUR_DEMO_QUERY, UPLOAD_BUTTON, uploadStarterBook } from "./starterBook.ts";
import {
  byId,
  closeOverlays,
  openHomeTab,
  openReaderMenuItem,
  tourBeat,
  tourTap,
  tourType,
  waitForElement,
} from "./tourDriver.ts";

type Script = (token: TourToken) => Promise<unknown>;

/** `enter` leads to the step's screen, `show` uses the feature there, `next` is what the step's own button does. */
export type TourScriptPart = "enter" | "show" | "next";

const SCREEN_PATIENCE_MS = 30_000;
const LONG_BEAT_MS = 900;
const BACK = byId("reader-back-btn", "review-back");
const TOP_BAR = byId("app-header");

const openFromMenu =
  (item: string): Script =>
  (token) =>
    openReaderMenuItem(token, item);

export const TOUR_SCRIPTS: Partial<Record<TourStepKey, Partial<Record<TourScriptPart, Script>>>> = {
  discover: {
    async enter(token) {
      await openHomeTab(token, "library");
      await tourBeat(token);
    },
    async show(token) {
      const field = await waitForElement(token, byId("library-search-input"));
      if (fieldValueOf(field) === "") {
        await tourType(token, byId("library-search-input"), TOUR_DEMO_QUERY, "library search");
      }
    },
  },
  upload: {
    async enter(token) {
      await openHomeTab(token, "shelf");
      await tourBeat(token);
    },
    async show(token) {
      await tourTap(token, UPLOAD_BUTTON, "upload");
      await tourBeat(token, LONG_BEAT_MS);
      await uploadStarterBook(token);
    },
  },
  lookup: { enter: openStarterBook, show: showLookupStep },
  analysis: {
    enter: closeOverlays,
    async show(token) {
      if (!(await selectSentence(token))) return;
      const button = await waitForElement(token, byId("analyze-btn"), 5000);
      await tourBeat(token);
      if (button) await tourTap(token, button, "analyse");
    },
  },
  vocab: { enter: closeOverlays, show: showLookupStep, next: markDemoWord },
  notes: { enter: closeOverlays, show: openFromMenu("notes-btn") },
  bookmark: {
    enter: closeOverlays,
    async show(token) {
      await waitPageSettled(token);
      await openReaderMenuItem(token, "bookmarks-btn");
    },
  },
  toc: { enter: closeOverlays, show: openFromMenu("toc-btn") },
  search: { enter: closeOverlays, show: (token) => tourTap(token, byId("search-btn"), "search") },
  review: { enter: openReview, show: flipReviewCard },
  local: {
    async enter(token) {
      await backToHome(token);
      await tourTap(token, byId("user-menu-btn", "user-sheet-btn"), "user menu");
      await tourBeat(token);
      await tourTap(token, byId("user-menu-settings-link", "user-sheet-settings-link"), "settings");
      await tourBeat(token);
      await tourTap(token, byId("settings-nav-ai"), "settings ai");
    },
  },
  listen: { enter: (token) => tourTap(token, byId("nav-voices"), "voices") },
  offline: { enter: showShelfTab },
  begin: { enter: finishTourScene },
};

async function backToHome(token: TourToken): Promise<void> {
  await closeOverlays(token);
  const back = findVisible(BACK);
  if (back) await tourTap(token, back, "back");
  await waitForElement(token, TOP_BAR, SCREEN_PATIENCE_MS);
  await tourBeat(token);
}

async function openReview(token: TourToken): Promise<void> {
  await backToHome(token);
  await openHomeTab(token, "vocab");
  await tourBeat(token);
  await tourTap(token, byId("vocab-review-cta"), "start review");
}

async function flipReviewCard(token: TourToken): Promise<void> {
  const card = await waitForElement(token, '[data-tour-target="review"] [data-testid="flashcard"]', SCREEN_PATIENCE_MS);
  if (!card) return;
  await tourBeat(token, LONG_BEAT_MS);
  await tourTap(token, card, "flip card");
}

async function showShelfTab(token: TourToken): Promise<void> {
  await closeOverlays(token);
  const back = findVisible(BACK);
  if (back) {
    await tourTap(token, back, "back");
    await waitForElement(token, TOP_BAR);
    // With large letters the tabs are in a sheet, which would only get in the reader's way.
    if (isOnShelf()) return;
    await tourBeat(token);
  }
  await openHomeTab(token, "shelf");
}

const isOnShelf = () => findVisible('[data-tour-target="shelf"]') !== null && findVisible(TOP_BAR) !== null;

/** Leaves the reader on their shelf, with nothing open. */
export async function finishTourScene(token: TourToken): Promise<void> {
  await (isOnShelf() ? closeOverlays(token) : showShelfTab(token));
}
