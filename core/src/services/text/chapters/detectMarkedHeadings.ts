import type { TocEntry } from "#core/data/backend/records/books.ts";
import type { LineIndex } from "./lineIndex.ts";

/** Japanese plain texts say of a line that it is a heading, and of which rank: ［＃５字下げ］一［＃「一」は中見出し］ */
const HEADING_MARK = /［＃[^］]*([大中小])見出し］/;
const LEVELS = "大中小";
/** All marks for typesetters, and the readings between 《 and 》. */
const MARKS = /［＃[^］]*］|《[^》]*》|｜/g;
const IN_LEGEND = /^（例）/;

export function detectMarkedHeadings(rawContent: string, { lines }: LineIndex): TocEntry[] {
  if (!rawContent.includes("見出し］")) return [];
  return lines.flatMap(({ text, charOffset }) => {
    const rank = text.includes("見出し］") && !IN_LEGEND.test(text) ? HEADING_MARK.exec(text) : null;
    if (!rank) return [];
    // Where the text goes on in the line of the heading, its mark tells where it ends.
    const isOpening = rank[0] === `［＃${rank[1]}見出し］`;
    const [heading = ""] = isOpening ? text.split(`［＃${rank[1]}見出し終わり］`) : [text.slice(0, rank.index)];
    const title = heading.replace(MARKS, "").trim();
    return title === "" ? [] : [{ title, level: LEVELS.indexOf(rank[1] ?? ""), charOffset }];
  });
}
