import type { TextItem } from "pdfjs-dist/types/src/display/api";
import { CJK } from "#core/base/language/cjk.ts";

const CHARACTER = new RegExp(`[${CJK}]`);
const LARGEST = 0.65;
/** How far the feet of such letters are from those of the characters that they stand beside, in heights of these. */
const DISTANCE = [0.6, 1.1] as const;
const SAME_PLACE = 0.2;

/** The text without the small letters above or beside Chinese characters that tell how to read them. */
export function withoutRuby(items: readonly TextItem[]): readonly TextItem[] {
  const boxes = items.map(boxOf);
  const characters = boxes.filter((_, at) => CHARACTER.test(items[at]?.str ?? ""));
  const largest = characters.reduce((most, { size }) => Math.max(most, size), 0);
  const isRuby = ({ start, end, position, size }: Box) =>
    size < LARGEST * largest &&
    characters.some((box) => {
      const distance = (box.position - position) / box.size;
      const isBeside = distance > DISTANCE[0] && distance < DISTANCE[1];
      // Where there isn't room enough above its character, it reaches over the ones around it.
      return isBeside && size < LARGEST * box.size && start - size < box.end && end + size > box.start;
    });
  const kept = [...items.keys()].filter((at) => !isRuby(boxes[at] as Box));
  if (kept.length === items.length) return items;
  return kept.map((at, index) => {
    const [item, next] = [items[at] as TextItem, kept[index + 1]];
    return next === undefined || next === at + 1 ? item : { ...item, hasEOL: !isNext(boxes[next], boxes[at]) };
  });
}

interface Box {
  start: number;
  end: number;
  /** Grows from line to line, or from column to column. */
  position: number;
  size: number;
}

function boxOf({ transform, width, height, dir }: TextItem): Box {
  const [, , , , x = 0, y = 0] = transform as number[];
  return dir === "ttb"
    ? { start: -y, end: -y + height, position: -x, size: width }
    : { start: x, end: x + width, position: -y, size: height };
}

/** Whether a line goes on there. */
const isNext = (box: Box | undefined, before: Box | undefined) =>
  box !== undefined &&
  before !== undefined &&
  Math.abs(box.position - before.position) < SAME_PLACE * before.size &&
  box.start > before.start;
