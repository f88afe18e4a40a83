import { clientLogger } from "#core/base/logging/clientLogger.ts";

/** The largest table of a full comparison, in cells of four bytes. */
const LCS_BUDGET = 4_000_000;

/** For each unit of the new text an index into the old one, found by what both have in common. */
export function alignDisplayToSource(oldText: string, newText: string): Uint32Array {
  if (oldText.length * newText.length <= LCS_BUDGET) return lcsAlign(oldText, newText);

  const prefix = commonPrefixLength(oldText, newText);
  const suffix = commonSuffixLength(oldText.slice(prefix), newText.slice(prefix));
  const oldMiddle = oldText.slice(prefix, oldText.length - suffix);
  const newMiddle = newText.slice(prefix, newText.length - suffix);
  const midOverBudget = oldMiddle.length * newMiddle.length > LCS_BUDGET;
  clientLogger.info("[paragraphFix] paragraph over LCS budget", {
    sourceLen: oldText.length,
    displayLen: newText.length,
    prefix,
    suffix,
    midSourceLen: oldMiddle.length,
    midDisplayLen: newMiddle.length,
    midOverBudget,
  });
  const middle = midOverBudget ? proportionalAlign(oldMiddle.length, newMiddle.length) : lcsAlign(oldMiddle, newMiddle);
  return Uint32Array.from({ length: newText.length }, (_, at) => {
    if (at < prefix) return at;
    if (at < prefix + newMiddle.length) return prefix + (middle[at - prefix] ?? 0);
    return oldText.length - (newText.length - at);
  });
}

/** By the longest common subsequence; what is new maps to the place in the old text where it was put. */
export function lcsAlign(oldText: string, newText: string): Uint32Array {
  const map = new Uint32Array(newText.length);
  if (!oldText || !newText) return map;

  const width = newText.length + 1;
  const lengths = new Uint32Array((oldText.length + 1) * width);
  const lengthAt = (i: number, j: number) => lengths[i * width + j] as number;
  for (let i = 1; i <= oldText.length; i += 1) {
    const oldUnit = oldText.charCodeAt(i - 1);
    for (let j = 1; j < width; j += 1) {
      lengths[i * width + j] =
        oldUnit === newText.charCodeAt(j - 1)
          ? lengthAt(i - 1, j - 1) + 1
          : Math.max(lengthAt(i - 1, j), lengthAt(i, j - 1));
    }
  }

  let i = oldText.length;
  let j = newText.length;
  while (j > 0) {
    if (i > 0 && oldText.charCodeAt(i - 1) === newText.charCodeAt(j - 1)) {
      i -= 1;
      j -= 1;
      map[j] = i;
    } else if (i > 0 && lengthAt(i - 1, j) >= lengthAt(i, j - 1)) {
      i -= 1;
    } else {
      j -= 1;
      map[j] = i;
    }
  }
  return map;
}

function proportionalAlign(oldLength: number, newLength: number): Uint32Array {
  return Uint32Array.from({ length: newLength }, (_, at) => Math.floor((at * oldLength) / newLength));
}

function commonPrefixLength(a: string, b: string): number {
  let length = 0;
  while (length < Math.min(a.length, b.length) && a.charCodeAt(length) === b.charCodeAt(length)) length += 1;
  return length;
}

function commonSuffixLength(a: string, b: string): number {
  let length = 0;
  const longest = Math.min(a.length, b.length);
  while (length < longest && a.charCodeAt(a.length - 1 - length) === b.charCodeAt(b.length - 1 - length)) length += 1;
  return length;
}
