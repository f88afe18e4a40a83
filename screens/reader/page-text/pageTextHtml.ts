import type { Note } from "#core/data/backend/records/notes.ts";
import type { PosCategory } from "#core/data/vocabulary/partsOfSpeech.ts";
import { type MarkedWordsMap, markedEntryOf } from "#core/data/vocabulary/wordForms.ts";
import { noteSegments } from "#core/reader/notes/noteSegments.ts";
import { type Page, pageDisplayToRaw } from "#core/text/pages/pages.ts";
import type { ClassifiedParagraph } from "#core/text/paragraphs/classifiedParagraphs.ts";
import { isWordToken, splitWordTokens } from "#core/text/paragraphs/wordTokens.ts";
import type { ColouredWord } from "./colouredWords.ts";

/** What all paragraphs of a page share. */
export interface PageText {
  page: Page | null | undefined;
  /** The notes whose passages the page shows, by id. */
  noteHighlights: ReadonlyMap<string, Note> | undefined;
  markedWords: MarkedWordsMap | undefined;
  /** Tells which words nobody may hear. */
  isCovered: ((word: string, rawStart: number) => boolean) | undefined;
  /** The numbers of the marked words in the margin, by entry id. */
  marginNumbers: ReadonlyMap<string, number> | undefined;
  /** False for languages whose text is shown without word elements. */
  hasWords: boolean;
  /** Whether a tap on a word does anything. */
  isInteractive: boolean;
  paper: "night" | undefined;
}

type ParagraphText = Pick<ClassifiedParagraph, "display" | "drawn" | "pageDisplayStart"> & {
  /** How many characters of the paragraph are set as an initial. */
  initialLength: number;
  colours?: readonly ColouredWord[];
};

/**
 * A paragraph's text with its noted passages, words and marks. Hundreds of words come to the page with each turn: written
 * as HTML they take a fraction of the time that as many components would.
 */
export function pageTextHtml(paragraph: ParagraphText, text: PageText): string {
  const { display, drawn, pageDisplayStart, initialLength, colours } = paragraph;
  let html = "";
  let start = 0;
  for (const segment of noteSegments(display, pageDisplayStart, text.page, text.noteHighlights)) {
    const end = start + segment.text.length;
    const passage = {
      display: segment.text,
      drawn: drawn.slice(start, end),
      pageDisplayStart: pageDisplayStart + start,
      initialLength: start === 0 ? initialLength : 0,
      colours,
    };
    html += segment.note ? notedPassage(segment.note, passage, text) : tappableText(passage, text, false);
    start = end;
  }
  return html;
}

function notedPassage({ id, color }: Note, passage: ParagraphText, text: PageText): string {
  const paper = text.paper ? ` data-paper="${text.paper}"` : "";
  const note = `data-note-text="${escapeHtml(id)}" data-note-color="${escapeHtml(color)}"`;
  const html = tappableText(passage, text, true);
  return `<span class="clickable-word" data-testid="note-open-btn" data-kind="noted"${paper} ${note}>${html}</span>`;
}

/** With `markedOnly`, as inside a noted passage, other words than marked ones leave the tap to the passage. */
function tappableText(passage: ParagraphText, text: PageText, markedOnly: boolean): string {
  const { display, drawn, pageDisplayStart, initialLength, colours } = passage;
  let html = "";
  let end = 0;
  for (const token of text.hasWords ? splitWordTokens(display) : [display]) {
    const start = end;
    end += token.length;
    // The initial takes up the characters before it, such as a quotation mark.
    if (end < initialLength) continue;
    const initial = start < initialLength ? initialLength : 0;
    const isWord = text.hasWords && isWordToken(token);
    const rest = escapeHtml(drawn.slice(Math.max(start, initial), end));
    const shown = initial > 0 ? withInitial(escapeHtml(drawn.slice(0, initial)), rest, isWord ? token : "") : rest;
    const at = pageDisplayStart + start;
    const colour = isWord ? colours?.find((word) => word.start <= at && at < word.end)?.category : undefined;
    html += isWord ? wordElement(token, shown, at, text, markedOnly, colour) : shown;
  }
  return html;
}

/** A word is heard in one piece: by the style sheet, since any text here would count as the page's. */
function withInitial(initial: string, rest: string, word: string): string {
  const html = `<span class="el-drop-cap">${initial}</span>${rest}`;
  if (!word || !rest) return html;
  return `<span class="el-heard" data-heard="${escapeHtml(word)}"></span><span aria-hidden="true">${html}</span>`;
}

function wordElement(
  word: string,
  shown: string,
  pageDisplayStart: number,
  text: PageText,
  markedOnly: boolean,
  colour: PosCategory | undefined,
) {
  const { page, markedWords, isCovered, marginNumbers, isInteractive, paper } = text;
  let attributes = `data-word="${escapeHtml(word)}"`;
  if (page) {
    const rawStart = pageDisplayToRaw(page, pageDisplayStart);
    attributes += ` data-raw-start="${rawStart}"`;
    if (isCovered?.(word, rawStart)) attributes += ' aria-hidden="true"';
  }
  const entry = markedWords?.size ? markedEntryOf(markedWords, word) : undefined;
  if (isInteractive && (entry || !markedOnly)) attributes += ' data-interactive=""';
  if (entry) {
    const number = marginNumbers?.get(entry.id);
    attributes += ' data-kind="marked"';
    if (paper) attributes += ` data-paper="${paper}"`;
    if (number) attributes += ` data-number="${number}"`;
  }
  if (colour) attributes += ` data-pos="${colour}"`;
  return `<span class="clickable-word" ${attributes}>${shown}</span>`;
}

/**
 * How characters are written in HTML. Without this, the browser would leave out the last but one and join the last with
 * a line feed: all offsets after them would move.
 */
const ESCAPES: Record<string, string> = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  '"': "&quot;",
  "\0": "\uFFFD",
  "\r": "&#13;",
};

function escapeHtml(text: string): string {
  return text.replace(/[&<>"\0\r]/g, (character) => ESCAPES[character] as string);
}
