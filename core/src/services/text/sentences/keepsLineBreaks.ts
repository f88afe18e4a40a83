import { CJK } from "#core/base/language/cjk.ts";

/** So much tells how a text is written. */
const SAMPLE_CHARS = 200_000;
/** In letters, of which a Chinese character takes two. Lines of verse are shorter, and all about as long. */
const NARROWEST_SCREEN = 55;

/** A line, and how the next one begins when no blank line lies between them. */
const FOLLOWED_LINE = new RegExp(`^([^\\n]*\\S[^\\n]*)\\n(?=([${CJK}]|[^\\s${CJK}]+|[^\\n]*\\S))`, "gm");
const WIDE = new RegExp(`[${CJK}]`, "g");

/**
 * Whether the single line ends of a text are its author's own, as those of verse, addresses and paragraphs without blank
 * lines, or were put where a screen of the time ended. The latter stand where the next word had no room.
 */
export function keepsLineBreaks(rawContent: string): boolean {
  const lines = Array.from(rawContent.slice(0, SAMPLE_CHARS).matchAll(FOLLOWED_LINE), ([, line = "", next = ""]) => ({
    width: widthOf(line),
    // An indented line is a new paragraph or a verse.
    withNextWord: /^\s/.test(next) ? 0 : widthOf(line) + 1 + widthOf(next),
  }));
  const widths = lines.map(({ width }) => width).sort((a, b) => a - b);
  // A few lines, such as web addresses, stick out.
  const screenWidth = widths[Math.floor(widths.length * 0.95)] ?? 0;
  if (screenWidth < NARROWEST_SCREEN) return true;
  const wrapped = lines.filter(({ withNextWord }) => withNextWord > screenWidth).length;
  return wrapped < lines.length / 2;
}

function widthOf(text: string): number {
  return text.length + (text.match(WIDE)?.length ?? 0);
}
