import { CJK } from "#core/base/language/cjk.ts";

/** What the ends of printed lines tell about how they go together. */
export const SENTENCE_END = /[\p{STerm}…:;：；]["'\p{Pe}\p{Pf}\p{Pi}]*$/u;
export const LOWER_START = /^\p{Ll}/u;
export const CJK_END = new RegExp(`[${CJK}]$`);
export const CJK_START = new RegExp(`^[${CJK}]`);

export function quantile(values: readonly number[], share: number): number {
  return values.toSorted((a, b) => a - b)[Math.floor(share * (values.length - 1))] ?? 0;
}
