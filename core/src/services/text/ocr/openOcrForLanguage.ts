import { createOcrEngine, type OcrSession } from "./ocrEngine.ts";
import { isOcrLanguage, OCR_LANGUAGES, type OcrLanguage } from "./ocrLanguages.ts";

/** Models stay ready for as long as the program runs: loading one takes seconds, reading a line a moment. */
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

let readable: Promise<readonly OcrLanguage[]> | undefined;

/** Whether the recognizers of this build know the language's letters. */
export async function canReadLanguage(language: string): Promise<boolean> {
  readable ??= askReadable();
  readable.catch(() => {
    readable = undefined;
  });
  const known = await readable;
  return ocrLanguagesFor(language).some((wanted) => known.includes(wanted));
}

async function askReadable(): Promise<readonly OcrLanguage[]> {
  const engine = await createOcrEngine();
  return engine.languages().finally(() => engine.dispose());
}

async function openSession(languages: readonly OcrLanguage[]): Promise<OcrSession> {
  const engine = await createOcrEngine();
  try {
    const session = await engine.open(languages);
    await session.ready();
    return session;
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
