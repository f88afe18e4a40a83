import { drawableName } from "#core/base/language/drawableName.ts";
import type { ParsedBook } from "./parsedBook.ts";

const TITLE_MAX_CHARS = 200;

const graphemes = new Intl.Segmenter(undefined, { granularity: "grapheme" });

/** A title fit to be shown and stored; empty when the text holds nothing to show. */
export function cleanBookTitle(text: string | null | undefined): string {
  return truncateTitle(normalizeTitleText(text));
}

/** The title that the file gives, else its name, else the first line of the text, else the fallback. */
export function resolveBookTitle(
  file: { name: string },
  parsed: Pick<ParsedBook, "title" | "text">,
  fallback: string,
): string {
  const title = normalizeTitleText(parsed.title);
  return truncateTitle(
    (/\p{L}/u.test(title) && title) || titleFromFileName(file.name) || firstTextLine(parsed.text) || fallback,
  );
}

/** Control and format characters become blanks, but for the two joiners, which Persian and Indic words need. */
function normalizeTitleText(text: string | null | undefined): string {
  return (text ?? "")
    .replace(/(?![\u200c\u200d])[\p{Cc}\p{Cf}]/gu, " ")
    .replace(/\s+/g, " ")
    .trim();
}

function truncateTitle(whole: string): string {
  const title = drawableName(whole);
  let count = 0;
  let lastKept = 0;
  for (const { index } of graphemes.segment(title)) {
    count += 1;
    if (count === TITLE_MAX_CHARS) lastKept = index;
    if (count > TITLE_MAX_CHARS) return `${title.slice(0, lastKept).trimEnd()}…`;
  }
  return title;
}

function titleFromFileName(name: string): string {
  let decoded = name;
  try {
    decoded = decodeURIComponent(name);
  } catch {
    // A bare percent sign is a character like any other.
  }
  return normalizeTitleText(decoded.replace(/\.[^/.]+$/, "").replace(/[_-]/g, " "));
}

function firstTextLine(text: string): string {
  for (const [line] of text.matchAll(/[^\n]+/g)) {
    const title = normalizeTitleText(line);
    if (/[\p{L}\p{N}]/u.test(title)) return title;
  }
  return "";
}
