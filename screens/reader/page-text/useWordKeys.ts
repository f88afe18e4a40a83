import { type FocusEvent, type KeyboardEvent, useLayoutEffect, useRef } from "react";
import {
  displayOffsetOfPoint,
  displayRangeToDomRange,
  domPointAt,
  indexTextNodes,
  type WordRect,
  wordLikeRects,
} from "#core/text/pages/pageGeometry.ts";
import { type Page, pageDisplayToRaw, pageRawToDisplay } from "#core/text/pages/pages.ts";
import { KEEPS_PLACE } from "#design/interaction/useFocusTrail.ts";
import { afterLayout } from "../page/afterLayout.ts";

/** The element around a word that has none of its own. */
const HELD_WORD = "held-word";

/** Where each arrow leads to from a word. */
const ARROWS: Record<string, (words: readonly WordRect[], from: WordRect) => WordRect | undefined> = {
  ArrowRight: (words, from) => words.find(({ s }) => s > from.s),
  ArrowLeft: (words, from) => words.findLast(({ s }) => s < from.s),
  ArrowDown: (words, from) =>
    nearestOnLine(
      words,
      from,
      words.find(({ t }) => t >= from.b - 1),
    ),
  ArrowUp: (words, from) =>
    nearestOnLine(
      words,
      from,
      words.findLast(({ b }) => b <= from.t + 1),
    ),
};

function nearestOnLine(words: readonly WordRect[], from: WordRect, onLine: WordRect | undefined): WordRect | undefined {
  const isOnLine = ({ t }: WordRect) => onLine && Math.abs(t - onLine.t) < (onLine.b - onLine.t) / 2;
  const away = ({ l, r }: WordRect) => Math.abs(l + r - from.l - from.r);
  return words.filter(isOnLine).sort((a, b) => away(a) - away(b))[0];
}

/**
 * The words of a page for somebody without a mouse. One of them is a stop of Tab, in any language. From there the arrows
 * lead from word to word, with Shift they select, Enter taps and Escape lets go; each new page begins at its first word.
 * Whoever hasn't reached a word by a key turns pages with the arrows.
 */
export function useWordKeys(page: Page | null | undefined, language: string) {
  const textRef = useRef<HTMLDivElement>(null);
  /** The element of the last reached word. */
  const held = useRef<HTMLElement | null>(null);
  /** Also while its paragraph is drawn anew. */
  const hasFocus = useRef(false);
  const rawStart = useRef(0);
  /** Where a selection has begun. */
  const anchor = useRef<WordRect | null>(null);

  const hold = (text: HTMLElement, word: WordRect) => {
    const last = held.current;
    const element = elementOfWord(text, word);
    held.current = element;
    if (page) rawStart.current = pageDisplayToRaw(page, word.s);
    element.tabIndex = -1;
    if (element.closest("[data-interactive], [data-note-text]")) element.role = "button";
    element.focus();
    if (last && last !== element) release(last);
  };

  const holdAgain = () => {
    const text = textRef.current;
    if (!text) return;
    anchor.current = null;
    const words = readWords(text, language);
    const start = page ? pageRawToDisplay(page, rawStart.current) : 0;
    const word = words.find(({ e }) => e > start) ?? words[0];
    if (word) hold(text, word);
  };

  useLayoutEffect(() => {
    if (!hasFocus.current || held.current?.isConnected) return;
    return afterLayout(() => {
      hasFocus.current = false;
      if (document.activeElement === document.body) holdAgain();
    });
  });

  const handleKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const { target, currentTarget: text, key, shiftKey } = event;
    if (target !== held.current || event.ctrlKey || event.metaKey || event.altKey) return;
    const selection = window.getSelection();
    if (key === "Escape" && selection?.isCollapsed !== false) text.closest("main")?.focus();
    const isTap = key === "Enter" || key === " ";
    if (!isTap && !(key in ARROWS)) return;
    event.preventDefault();
    if (isTap) {
      if (!event.repeat) held.current.click();
      return;
    }
    const words = readWords(text, language);
    const start = displayOffsetOfPoint(text, held.current, 0);
    const from = words.find(({ e }) => e > start);
    const next = from && ARROWS[key]?.(words, from);
    if (!next) return;
    anchor.current = shiftKey ? (anchor.current ?? from) : null;
    hold(text, next);
    selection?.removeAllRanges();
    if (anchor.current) selection?.addRange(rangeOf(text, anchor.current, next));
  };

  return {
    ...KEEPS_PLACE,
    ref: textRef,
    tabIndex: 0,
    onKeyDown: handleKeyDown,
    onFocus({ target, currentTarget: text }: FocusEvent<HTMLElement>) {
      if (target === held.current) {
        hasFocus.current = true;
        // Whoever goes back by Tab leaves the text.
        text.tabIndex = -1;
      } else if (target === text && text.matches(":focus-visible")) holdAgain();
    },
    onBlur({ target, currentTarget: text }: FocusEvent<HTMLElement>) {
      if (target !== held.current) return;
      text.tabIndex = 0;
      queueMicrotask(() => {
        if (!target.isConnected || document.activeElement === target) return;
        hasFocus.current = false;
        leave(target);
      });
    },
  };
}

/** One rectangle for each word: of one with an initial, that of the rest. What is covered is passed over. */
function readWords(text: Element, language: string): WordRect[] {
  const index = indexTextNodes(text);
  const isCovered = ({ s }: WordRect) =>
    domPointAt(index, s)?.node.parentElement?.closest("[data-word][aria-hidden=true]");
  const rects = wordLikeRects(text, language, { left: 0, top: 0 });
  return [...new Map(rects.map((word) => [word.s, word])).values()].filter((word) => !isCovered(word));
}

/** Headings, numbers and Chinese have no elements for their words: one is put around the reached word. */
function elementOfWord(text: Element, { s, e }: WordRect): HTMLElement {
  const { node, offset } = domPointAt(indexTextNodes(text), s)!;
  const own = node.parentElement?.closest<HTMLElement>(`[data-word], .${HELD_WORD}`);
  if (own) return own;
  const word = node.splitText(offset);
  if (word.length > e - s) word.splitText(e - s);
  const element = document.createElement("span");
  element.className = HELD_WORD;
  word.replaceWith(element);
  element.append(word);
  return element;
}

/** Makes a word one like the others, which no click gives the focus to. */
function leave(element: HTMLElement): void {
  element.removeAttribute("tabindex");
  element.removeAttribute("role");
}

function release(element: HTMLElement): void {
  leave(element);
  if (element.className !== HELD_WORD) return;
  const { parentNode } = element;
  element.replaceWith(...element.childNodes);
  parentNode?.normalize();
}

function rangeOf(text: Element, from: WordRect, to: WordRect): Range {
  return displayRangeToDomRange(indexTextNodes(text), Math.min(from.s, to.s), Math.max(from.e, to.e))!;
}
