import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { joinOcrLines, type LineJoiner } from "./assembleOcrText.ts";
import { resolveOcrAssetBase } from "./ocrAssetBase.ts";

const KIWI_FILES = [
  "cong.mdl",
  "sj.morph",
  "extract.mdl",
  "dialect.dict",
  "default.dict",
  "multi.dict",
  "combiningRule.txt",
  "typo.dict",
  "nounchr.mdl",
];

/** How likely a text is, the higher the likelier. */
type Score = (text: string) => number;

/**
 * Joins lines of Korean, which break anywhere in a word and leave no hyphen. Without the analyser's files, which not
 * every build has, each line ends with a word.
 */
export async function loadKiwiGlue(): Promise<LineJoiner> {
  const startedAt = performance.now();
  const base = `${resolveOcrAssetBase()}kiwi/`;
  try {
    const { KiwiBuilder }: typeof import("kiwi-nlp") = await import(/* @vite-ignore */ `${base}lib/index.js`);
    const builder = await KiwiBuilder.create(`${base}kiwi-wasm.wasm`);
    const kiwi = await builder.build({ modelFiles: Object.fromEntries(KIWI_FILES.map((file) => [file, base + file])) });
    clientLogger.info("ocr kiwi ready", { ms: Math.round(performance.now() - startedAt) });
    return (lines) => glueKoreanLines(lines, (text) => kiwi.analyze(text).score);
  } catch (error) {
    clientLogger.warn("ocr kiwi is missing", error);
    return joinOcrLines;
  }
}

/** Between two lines, the likelier of both readings tells whether a word goes on. */
export function glueKoreanLines(lines: readonly string[], score: Score): string {
  const [first = "", ...others] = lines.map((line) => line.trim());
  let before = first;
  let text = first;
  for (const line of others) {
    text += score(before + line) > score(`${before} ${line}`) ? line : ` ${line}`;
    before = line;
  }
  return text;
}
