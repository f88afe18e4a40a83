import { quantile } from "#core/text/lineText.ts";
import type { Region } from "./textRegions.ts";
import type { Box } from "./workerMessages.ts";

/** Where a region would be if its page lay straight. */
export interface StraightBox extends Box {
  region: Region;
  slope: number;
}

/** How far from the middle of an open book its fold may be, in widths of the picture. */
const FOLD = 0.2;

/** The regions of each page as if it lay straight. An open book has two pages, which don't lie quite alike. */
export function straightPages(regions: readonly Region[], { width, height }: OffscreenCanvas): StraightBox[][] {
  const isAcross = (fold: number) => (region: Region) => Math.abs(region.x - fold) < region.width / 2 - 1;
  const fold = regions
    .map((region) => region.x + region.width / 2)
    .find((edge) => Math.abs(edge - width / 2) < FOLD * width && !regions.some(isAcross(edge)));
  if (width < height || fold === undefined) return [straightened(regions)];
  return [regions.filter(({ x }) => x < fold), regions.filter(({ x }) => x >= fold)].map(straightened);
}

function straightened(page: readonly Region[]): StraightBox[] {
  const slopes = page.flatMap(({ slope }) => slope ?? []);
  const tilt = quantile(slopes, 0.5);
  return page.map((region) => {
    const { x, y, width, height, slope = tilt } = region;
    return { x: x + tilt * y - width / 2, y: y - tilt * x - height / 2, width, height, region, slope };
  });
}
