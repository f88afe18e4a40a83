import { quantile } from "#core/text/lineText.ts";
import type { Pixels } from "./modelPixels.ts";

interface Mark {
  character: string;
  /** Which of the steps that the line was read in holds the character. */
  step: number;
  chance: number;
}

/**
 * How dark the letters of the leaf's other side are at most, in comparison with the line's own. Little of their ink
 * shows through.
 */
const FAINT = 0.55;
/** How surely letters are read that are only printed lighter than the others, even on a noisy page. */
const CLEAR = 0.85;

/** The letters of a line without those of the leaf's other side that run into it: fainter ones that can't be read. */
export function withoutShowThrough<Found extends Mark>(found: readonly Found[], steps: number, line: Pixels): Found[] {
  const darkness = darknessAlong(line);
  const faint = FAINT * quantile(darkness, 0.9);
  const isFaint = (mark?: Mark) => !!mark && darkness[Math.floor(((mark.step + 0.5) / steps) * line.width)]! < faint;
  return found.filter((mark, at) => {
    if (mark.character === " " || !isFaint(mark)) return true;
    let [from, to] = [at, at + 1];
    while (isFaint(found[from - 1])) from -= 1;
    while (isFaint(found[to])) to += 1;
    const run = found.slice(from, to).filter(({ character }) => character !== " ");
    return run.reduce((sum, { chance }) => sum + chance, 0) > CLEAR * run.length;
  });
}

/**
 * How dark the darkest spot near each column is, from 0 to 1. A single dark pixel doesn't count, as it may be noise.
 */
function darknessAlong({ pixels, width, height }: Pixels): number[] {
  const darkest = new Float32Array(width);
  for (let y = Math.round(height / 6); y < (5 * height) / 6; y += 1) {
    for (let x = 1; x < width - 1; x += 1) {
      let sum = 0;
      for (const row of [y - 1, y, y + 1]) {
        const at = row * width + x;
        sum += pixels[at - 1]! + pixels[at]! + pixels[at + 1]!;
      }
      darkest[x] = Math.max(darkest[x]!, (1 - sum / 9) / 2);
    }
  }
  const reach = Math.round(height / 4);
  return Array.from(darkest, (_, x) => Math.max(...darkest.subarray(Math.max(0, x - reach), x + reach)));
}
