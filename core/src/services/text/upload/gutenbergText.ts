const GUTENBERG_START = /\*{3}\s*START OF (?:THE|THIS) PROJECT GUTENBERG EBOOK.*\*{3}/i;
const GUTENBERG_END = /\*{3}\s*END OF (?:THE|THIS) PROJECT GUTENBERG EBOOK.*\*{3}/i;
/** A first paragraph that names who made the file. */
const PRODUCER_CREDIT =
  /^(?:Produced by|E-text prepared by|Transcribed\s+(?:from\s(?:(?!\n\s*\n)[\s\S])*?\s)?by|This (?:ebook|e-book|etext) was produced by)\b[\s\S]*?(?:\n\s*\n|$)/i;

/** The work itself, without the licence around it; the text as it is when the markers are missing. */
export function stripGutenbergBoilerplate(text: string): string {
  const start = GUTENBERG_START.exec(text);
  const end = GUTENBERG_END.exec(text);
  const from = start ? start.index + start[0].length : 0;
  if (!start || !end || end.index < from) return text;
  return text.slice(from, end.index).trim().replace(PRODUCER_CREDIT, "").trim();
}
