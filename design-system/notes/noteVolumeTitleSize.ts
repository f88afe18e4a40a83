const COVER_WIDTH = 250;
const COVER_HEIGHT = 375;
const CJK = /[\u3040-\u30ff\u4e00-\u9fff\uac00-\ud7af]/;

/** Whether the name has Chinese, Japanese or Korean characters, which stand upright on the cover. */
export function isCjkName(name: string): boolean {
  return CJK.test(name);
}

/** The size of the name in px: as large as the height of the cover and a bit less than half its width allow. */
export function noteVolumeTitleSize(name: string, scale: number): number {
  const width = Math.round(COVER_WIDTH * scale);
  const height = Math.round(COVER_HEIGHT * scale);
  const letter = (isCjkName(name) ? 0.98 : 0.574) + 0.09;
  return Math.min(Math.floor((width * 0.46) / 1.32), Math.floor((height * 0.93) / (Math.max(1, name.length) * letter)));
}
