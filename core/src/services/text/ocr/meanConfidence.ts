import type { OcrLine } from "./ocrEngine.ts";

/** 0 for a page without lines. */
export function meanConfidence(page: readonly OcrLine[]): number {
  return page.reduce((sum, { confidence }) => sum + confidence, 0) / Math.max(1, page.length);
}
