import type { Translate } from "#core/base/locale/translate.ts";

/** How far an answer is from what it was written for, in letters. */
export function distanceText(distance: number, t: Translate): string {
  return distance === 0 ? t("reader.recall.exact") : t("reader.recall.off", { count: distance });
}
