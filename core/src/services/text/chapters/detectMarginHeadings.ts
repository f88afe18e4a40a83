import type { Line, LineIndex } from "./lineIndex.ts";

const FEWEST_HEADINGS = 3;
const HEADING_MAX_CHARS = 60;
const LEAST_INDENT = 3;
const MOST_AT_MARGIN = 0.2;
/** The first and last line of a manual page: "MAN(1)      Manual pager utils      MAN(1)". */
const WIDE_GAP = /\s{3}/;

/** The headings of a manual page, which stand at the margin right above its text, while that stands in. */
export function detectMarginHeadings({ lines }: LineIndex): Line[] {
  const filled = lines.filter(({ text }) => text !== "");
  const atMargin = filled.filter(({ indent }) => indent < LEAST_INDENT);
  if (atMargin.length > filled.length * MOST_AT_MARGIN) return [];
  const headings = lines.filter(({ text, indent }, at) => {
    if (text === "" || indent > 0 || lines[at - 1]?.text || text.length > HEADING_MAX_CHARS) return false;
    const next = lines[at + 1];
    return !WIDE_GAP.test(text) && next !== undefined && next.text !== "" && next.indent >= LEAST_INDENT;
  });
  return headings.length < FEWEST_HEADINGS ? [] : headings;
}
