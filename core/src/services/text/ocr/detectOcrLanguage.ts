import { detectIso3, ISO3_TO_APP_LANGUAGE } from "#core/base/language/detectLanguage.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { isOcrLanguage, type OcrLanguage } from "./ocrLanguages.ts";

/** The language in which a text was written, if there is a recognizer for it. */
export async function detectOcrLanguage(text: string): Promise<OcrLanguage | undefined> {
  const iso3 = detectIso3(text);
  const code = ISO3_TO_APP_LANGUAGE[iso3 ?? ""];
  const exact = code === "zh" ? await detectChineseScript(text) : code;
  const language = isOcrLanguage(exact) ? exact : undefined;
  clientLogger.info("pdf ocr language", { iso3, language: language ?? "all" });
  return language;
}

/** The Chinese script of a text, told by the characters that only one of the scripts has. */
export async function detectChineseScript(text: string): Promise<"zh-Hans" | "zh-Hant"> {
  const [{ ConverterFactory }, traditional, simplified] = await Promise.all([
    import("opencc-js/core"),
    import("opencc-js/dict/TSCharacters"),
    import("opencc-js/dict/STCharacters"),
  ]);
  const toSimplified = ConverterFactory([traditional.default]);
  const toTraditional = ConverterFactory([simplified.default]);
  let traditionalOnly = 0;
  let simplifiedOnly = 0;
  for (const character of new Set(text)) {
    if (toSimplified(character) !== character) traditionalOnly += 1;
    else if (toTraditional(character) !== character) simplifiedOnly += 1;
  }
  clientLogger.info("ocr chinese script", { traditionalOnly, simplifiedOnly });
  return traditionalOnly > simplifiedOnly ? "zh-Hant" : "zh-Hans";
}
