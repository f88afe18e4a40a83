import type { TocEntry } from "#core/data/backend/records/books.ts";
import { widthOf } from "../sentences/lines.ts";
import { type LineIndex, standsAlone } from "./lineIndex.ts";

const FEWEST_HEADINGS = 3;
const UNDERLINE = /^([*=~^.#"+-])\1{2,}$/;
const SIGN = /[*=~^.#"+-]/;
const UNEVENNESS = 2;

/** One "#" alone may begin a comment in a program. */
const AFTER_SIGNS = /^(#{2,6})\s+(.*\p{L}.*)$/u;

/** Headings as plain text manuals mark them: with a line of signs below, each for a level, or with signs before them. */
export function detectUnderlinedHeadings({ lines }: LineIndex): TocEntry[] {
  const signs: string[] = [];
  const headings = lines.flatMap(({ text, charOffset }, at) => {
    // Tells quickly of most lines that they are none.
    if (!text.startsWith("##") && !SIGN.test(lines[at + 1]?.text.charAt(0) ?? "")) return [];
    const [, before, title] = AFTER_SIGNS.exec(text) ?? [];
    if (before && title && standsAlone(lines, at)) return { title, level: before.length, charOffset };
    const underline = lines[at + 1]?.text ?? "";
    const [, sign] = UNDERLINE.exec(underline) ?? [];
    const above = lines[at - 1]?.text ?? "";
    const isHeading = /\p{L}/u.test(text) && (above === "" || UNDERLINE.test(above));
    // Some programs count letters, others how wide these are.
    const widths = [text.length, widthOf(text)];
    const isAsWide = widths.some((width) => Math.abs(width - underline.length) <= UNEVENNESS);
    if (!sign || !isHeading || !isAsWide) return [];
    if (!signs.includes(sign)) signs.push(sign);
    return { title: text, level: signs.indexOf(sign) + 1, charOffset };
  });
  return headings.length < FEWEST_HEADINGS ? [] : headings;
}
