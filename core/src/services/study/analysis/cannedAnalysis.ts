import { onOneLine } from "#core/base/language/onOneLine.ts";
import { isUiLocale } from "#core/base/locale/uiLocales.ts";
import type { AnalyzedSentence } from "#core/reader/readerState.ts";
import { DEMO_SENTENCE } from "./demoSentence.ts";

/** The analysis that comes with the program: of the demo sentence, wherever its lines break. Null for any other text. */
export async function cannedAnalysis(
  text: string,
  language: string,
  targetLanguage: string,
): Promise<AnalyzedSentence[] | null> {
  if (language !== DEMO_SENTENCE.language || onOneLine(text) !== DEMO_SENTENCE.sentence) return null;
  // Loaded only here, as it is long and few need it.
  const { DEMO_ANALYSIS } = await import("./demoAnalysis.ts");
  return isUiLocale(targetLanguage) ? DEMO_ANALYSIS.byTarget[targetLanguage] : null;
}
