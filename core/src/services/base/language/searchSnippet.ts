const WHOLE_TEXT_LENGTH = 120;
const CONTEXT_LENGTH = 50;

export interface Snippet {
  before: string;
  /** As the text writes it. */
  hit: string;
  after: string;
}

/** A short window of a text around the first place where it has `hit`, whatever its letter case. */
export function searchSnippet(text: string, hit: string): Snippet {
  const shown = text.length <= WHOLE_TEXT_LENGTH ? text : windowAround(text, hit);
  const at = indexIgnoringCase(shown, hit);
  if (at < 0) return { before: shown, hit: "", after: "" };
  const end = at + hit.length;
  return { before: shown.slice(0, at), hit: shown.slice(at, end), after: shown.slice(end) };
}

function windowAround(text: string, hit: string): string {
  const at = indexIgnoringCase(text, hit);
  const start = Math.max(0, at - CONTEXT_LENGTH);
  const end = Math.min(text.length, at + hit.length + CONTEXT_LENGTH);
  return `${start > 0 ? "…" : ""}${text.slice(start, end)}${end < text.length ? "…" : ""}`;
}

function indexIgnoringCase(text: string, part: string): number {
  return text.toLowerCase().indexOf(part.toLowerCase());
}
