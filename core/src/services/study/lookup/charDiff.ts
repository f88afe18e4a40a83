export interface DiffChar {
  ch: string;
  /** "sub" and "extra" were written and are wrong, "miss" is a letter of the word that wasn't written. */
  op: "same" | "sub" | "extra" | "miss";
}

/** How what was written differs from the word, letter by letter; capitals don't count. */
export function charDiff(word: string, written: string): { chars: DiffChar[]; distance: number } {
  const target = [...word];
  const typed = [...written];
  const cost = (i: number, j: number) => (target[i - 1]?.toLowerCase() === typed[j - 1]?.toLowerCase() ? 0 : 1);
  /** Holds the fewest changes between the first i letters of the word and the first j that were written. */
  const distances: number[][] = [];
  const distanceAt = (i: number, j: number) => distances[i]?.[j] ?? Number.POSITIVE_INFINITY;
  for (let i = 0; i <= target.length; i += 1) {
    distances[i] = [];
    for (let j = 0; j <= typed.length; j += 1) {
      const steps = [distanceAt(i - 1, j) + 1, distanceAt(i, j - 1) + 1, distanceAt(i - 1, j - 1) + cost(i, j)];
      distances[i]?.push(i + j === 0 ? 0 : Math.min(...steps));
    }
  }

  const chars: DiffChar[] = [];
  let [i, j] = [target.length, typed.length];
  while (i > 0 || j > 0) {
    const distance = distanceAt(i, j);
    if (distance === distanceAt(i - 1, j - 1) + cost(i, j)) {
      chars.unshift({ ch: typed[j - 1] ?? "", op: cost(i, j) === 0 ? "same" : "sub" });
      i -= 1;
      j -= 1;
    } else if (distance === distanceAt(i, j - 1) + 1) {
      j -= 1;
      chars.unshift({ ch: typed[j] ?? "", op: "extra" });
    } else {
      i -= 1;
      chars.unshift({ ch: target[i] ?? "", op: "miss" });
    }
  }
  return { chars, distance: distanceAt(target.length, typed.length) };
}
