import { toLowerCaseInPlace, withPlainApostrophes } from "./words.ts";

const WHOLE_TEXT_LENGTH = 120;
const CONTEXT_LENGTH = 50;

export interface Snippet {
  before: string;
  /** The found words as the text writes them. */
  hit: string;
  after: string;
}

/** A short window of a text around the place where it has `hit`, whatever its letter case. */
export function searchSnippet(text: string, hit: string): Snippet {
  const shown = text.length <= WHOLE_TEXT_LENGTH ? text : windowAround(text, hit);
  const at = placeOf(shown, hit);
  if (at < 0) return { before: shown, hit: "", after: "" };
  const end = at + hit.length;
  return { before: shown.slice(0, at), hit: shown.slice(at, end), after: shown.slice(end) };
}

/** The same window, with whole words at its ends. */
export function wordsAround(text: string, hit: string): Snippet {
  const { before, hit: found, after } = searchSnippet(text, hit);
  return { before: before.replace(/^…\S*\s+/, "…"), hit: found, after: after.replace(/\s+\S*…$/, "…") };
}

function windowAround(text: string, hit: string): string {
  const at = placeOf(text, hit);
  const start = Math.max(0, at - CONTEXT_LENGTH);
  const end = Math.min(text.length, at + hit.length + CONTEXT_LENGTH);
  return `${start > 0 ? "…" : ""}${text.slice(start, end)}${end < text.length ? "…" : ""}`;
}

/** Evens out letter case and apostrophes. Every character stays at its place, so that offsets stay valid. */
const comparable = (text: string) => withPlainApostrophes(toLowerCaseInPlace(text));

/** Where the text has `hit`: the first place where it is a word of its own, else the first one at all. */
function placeOf(text: string, hit: string): number {
  const [inText, wanted] = [comparable(text), comparable(hit)];
  const first = inText.indexOf(wanted);
  for (let at = first; wanted && at >= 0; at = inText.indexOf(wanted, at + 1)) {
    if (!/[\p{L}\p{M}]$/u.test(inText.slice(0, at)) && !/^[\p{L}\p{M}]/u.test(inText.slice(at + wanted.length)))
      return at;
  }
  return first;
}
