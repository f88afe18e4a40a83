import { createOcrEngine, type OcrSession } from "./ocrEngine.ts";
import { isOcrLanguage, OCR_LANGUAGES, type OcrLanguage } from "./ocrLanguages.ts";

/** They stay ready for as long as the program runs: loading one takes seconds, reading a line a moment. */
const sessions = new Map<string, Promise<OcrSession>>();

/** A session for single lines in a language of the UI or of a book. */
export function openOcrForLanguage(language: string): Promise<OcrSession> {
  const languages = ocrLanguagesFor(language);
  const key = languages.join("+");
  const opened = sessions.get(key);
  if (opened) return opened;
  const opening = openSession(languages);
  sessions.set(key, opening);
  opening.catch(() => sessions.delete(key));
  return opening;
}

async function openSession(languages: readonly OcrLanguage[]): Promise<OcrSession> {
  const engine = await createOcrEngine();
  try {
    return await engine.open(languages);
  } catch (error) {
    engine.dispose();
    throw error;
  }
}

function ocrLanguagesFor(language: string): readonly OcrLanguage[] {
  if (isOcrLanguage(language)) return [language];
  if (/^zh/i.test(language)) return ["zh-Hans", "zh-Hant"];
  const [base] = language.split("-");
  return isOcrLanguage(base) ? [base] : OCR_LANGUAGES;
}
