/**
 * A text that breaks into the same lines. Ideographs are all equally wide, as are Korean syllables, and a line may end
 * after any of them, so that one can stand for all: lines are found in half the time, and a font's hundreds of files
 * needn't be loaded for pages that nobody sees.
 */
export function measuredText(text: string): string {
  return text.replace(/[\u4E00-\u9FEF]/g, "一").replace(/[가-힣]/g, "가");
}
