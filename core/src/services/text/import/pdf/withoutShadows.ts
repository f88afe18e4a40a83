import type { TextItem } from "pdfjs-dist/types/src/display/api";

/** A shadow is at most so many heights of a letter from its word. Single letters may be so close by themselves. */
const FARTHEST = 0.12;

/** Shadows, and bold letters that a font lacks, are the same words drawn again a little beside themselves. */
export function withoutShadows(items: readonly TextItem[]): readonly TextItem[] {
  const drawn = new Map<string, TextItem>();
  const kept: TextItem[] = [];
  for (const item of items) {
    const before = drawn.get(item.str);
    if (item.str.trim().length > 1 && before && isShadow(item, before)) {
      const last = kept.at(-1);
      if (last && item.hasEOL) kept[kept.length - 1] = { ...last, hasEOL: true };
      continue;
    }
    drawn.set(item.str, item);
    kept.push(item);
  }
  return kept;
}

const isShadow = ({ transform, height }: TextItem, before: TextItem): boolean =>
  transform.every((value: number, at: number) => Math.abs(value - before.transform[at]) < FARTHEST * height);
