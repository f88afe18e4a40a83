import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { assertTourToken, type TourToken } from "#core/home/tour/tourScript.ts";
import type { HomeTab } from "#core/home/useHomeTabStore.ts";
import { TOUR_BUBBLE_SELECTOR } from "#design/interaction/outsidePress.ts";
import {
  centerOf,
  dispatchFileDrop,
  dispatchSyntheticClick,
  fieldValueOf,
  findVisible,
  focusWithoutScroll,
  setNativeValue,
  showTapRipple,
  testIdOf,
} from "#design/tour/pageDriver.ts";

/** What the tour's scripts are written in: they use the program as a reader's hand would. */

const ELEMENT_POLL_MS = 120;
const CONDITION_POLL_MS = 150;
const PATIENCE_MS = 15_000;
const SHORT_BEAT_MS = 260;
const TYPING_MS = 110;
const DRAGGING_MS = 45;

const sleep = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

export function byId(...ids: string[]): string {
  return ids.flatMap((id) => [`[data-testid="${id}"]`, `[data-instance="${id}"]`]).join(", ");
}

const USER_SHEET_BUTTON = byId("user-sheet-btn");

/** The close buttons of whatever may be open during the tour. */
const CLOSERS = [
  byId("upload-modal-close", "word-popover-close", "back-to-reader", "note-cancel-btn", "bookmark-cancel-btn"),
  byId("search-close", "drawer-header-close"),
  '[data-testid="toast"] [data-testid="toast-dismiss"]',
].join(", ");

/** Finds an element and scrolls to it if need be: with large letters, much is out of sight. */
export function findReachable(selector: string): HTMLElement | null {
  const visible = findVisible(selector);
  if (visible) return visible;
  const rendered = [...document.querySelectorAll(selector)].find((element) => element.checkVisibility());
  rendered?.scrollIntoView({ block: "nearest" });
  return findVisible(selector);
}

export async function waitForElement(
  token: TourToken,
  selector: string,
  patienceMs = PATIENCE_MS,
): Promise<HTMLElement | null> {
  for (const end = performance.now() + patienceMs; ; await sleep(ELEMENT_POLL_MS)) {
    assertTourToken(token);
    const found = findReachable(selector);
    if (found || performance.now() > end) return found;
  }
}

export async function waitUntil(
  token: TourToken,
  condition: () => boolean,
  patienceMs = PATIENCE_MS,
): Promise<boolean> {
  for (const end = performance.now() + patienceMs; ; await sleep(CONDITION_POLL_MS)) {
    assertTourToken(token);
    if (condition()) return true;
    if (performance.now() > end) return false;
  }
}

/** A pause in which the eye can follow. */
export async function tourBeat(token: TourToken, ms = 400): Promise<void> {
  await sleep(ms);
  assertTourToken(token);
}

/** Taps an element; `what` names it in the log. False when there is nothing to tap. */
export async function tourTap(token: TourToken, target: string | HTMLElement, what: string): Promise<boolean> {
  const element = typeof target === "string" ? await waitForElement(token, target) : target;
  if (!element) {
    clientLogger.info("[tour] tap target missing", { what, sel: typeof target === "string" ? target : "" });
    return false;
  }
  showTapRipple(centerOf(element));
  await tourBeat(token, SHORT_BEAT_MS);
  dispatchSyntheticClick(element, centerOf(element));
  clientLogger.info("[tour] tap", { what });
  return true;
}

/** Types a text letter by letter. Stops when somebody else changes the field. */
export async function tourType(token: TourToken, selector: string, text: string, what: string): Promise<void> {
  const field = await waitForElement(token, selector);
  let written = fieldValueOf(field);
  if (written === undefined) return;
  const input = field as HTMLInputElement;
  await tourTap(token, input, what);
  focusWithoutScroll(input);
  for (const character of text) {
    await tourBeat(token, TYPING_MS);
    if (input.value !== written) return;
    written += character;
    setNativeValue(input, written);
  }
  clientLogger.info("[tour] typed", { what, text });
}

export async function dropTourFile(
  token: TourToken,
  selector: string,
  { name, text }: { name: string; text: string },
): Promise<boolean> {
  const surface = await waitForElement(token, selector);
  if (!surface) return false;
  const center = centerOf(surface);
  const drop = dispatchFileDrop(elementBelowBubble(center.x, center.y) ?? surface, name, text, center);
  await tourBeat(token);
  showTapRipple(center);
  await tourBeat(token, SHORT_BEAT_MS);
  drop();
  clientLogger.info("[tour] dropped file", { name, size: text.length });
  return true;
}

function elementBelowBubble(x: number, y: number): Element | null {
  return document.elementsFromPoint(x, y).find((element) => !element.closest(TOUR_BUBBLE_SELECTOR)) ?? null;
}

/** Drags from the first word to the last, and to `end` behind it. */
export async function dragSelectWords(
  token: TourToken,
  words: readonly HTMLElement[],
  end: { node: Node; offset: number } | null,
): Promise<boolean> {
  const [first, last] = [words[0], words.at(-1)];
  const start = first && firstTextIn(first);
  if (!first || !last || !start) return false;
  const press = (kind: string, element: HTMLElement) => {
    const { x, y } = centerOf(element);
    element.dispatchEvent(new MouseEvent(kind, { bubbles: true, clientX: x, clientY: y }));
  };
  showTapRipple(centerOf(first));
  await tourBeat(token, SHORT_BEAT_MS);
  const range = document.createRange();
  range.setStart(start, 0);
  press("mousedown", first);
  const select = (node: Node, offset: number) => {
    range.setEnd(node, offset);
    const selection = getSelection();
    selection?.removeAllRanges();
    selection?.addRange(range);
  };
  for (const word of words) {
    select(word, word.childNodes.length);
    await tourBeat(token, DRAGGING_MS);
  }
  if (end) select(end.node, end.offset);
  press("mouseup", last);
  clientLogger.info("[tour] dragged", { text: getSelection()?.toString().slice(0, 80) ?? null });
  return true;
}

function firstTextIn(element: Node): Node | null {
  return document.createTreeWalker(element, NodeFilter.SHOW_TEXT).nextNode();
}

/** Closes what a step has left open. */
export async function closeOverlays(token: TourToken): Promise<void> {
  const closer = findReachable(CLOSERS);
  if (closer && (await tourTap(token, closer, `close ${testIdOf(closer)}`))) await tourBeat(token);
}

/** With large letters, the tabs are in the user's sheet. */
export async function openHomeTab(token: TourToken, tab: HomeTab): Promise<void> {
  const button = byId(`home-tab-${tab}`);
  if (!findVisible(button) && findVisible(USER_SHEET_BUTTON)) {
    await tourTap(token, USER_SHEET_BUTTON, "user sheet");
    await tourBeat(token);
  }
  await tourTap(token, button, tab);
}

export async function openReaderMenuItem(token: TourToken, item: string): Promise<void> {
  if (!findVisible(byId(item))) {
    await tourTap(token, byId("reader-menu-btn"), "reader menu");
    await tourBeat(token);
  }
  await tourTap(token, byId(item), item);
}
