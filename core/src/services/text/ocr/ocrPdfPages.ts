import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { OcrProgress } from "#core/base/registry/platform.ts";
import { assembleOcrText, closeMarks, joinOcrLines, reliableLines } from "./assembleOcrText.ts";
import { detectOcrLanguage } from "./detectOcrLanguage.ts";
import { loadKiwiGlue } from "./loadKiwiGlue.ts";
import { meanConfidence } from "./meanConfidence.ts";
import type { OcrEngine, OcrImage, OcrLine, OcrSession } from "./ocrEngine.ts";
import { OCR_LANGUAGES, type OcrLanguage } from "./ocrLanguages.ts";
import type { Scan } from "./openScan.ts";
import { UnknownLanguageError } from "./UnknownLanguageError.ts";

type OnProgress = (progress: OcrProgress) => void;
/** Gives the picture of a page by its number, from 1. */
type PageImage = (page: number) => Promise<OcrImage>;

/** A sample that was read less surely may have been by a recognizer that doesn't know its language. */
const OCR_SAMPLE_MIN_CONFIDENCE = 92;
/** If a page has fewer, as a cover or a title page, the next one is sampled too: names may tell of another language. */
const SAMPLE_CHARACTERS = 300;
const MOST_SAMPLED_PAGES = 10;
/** Stains and pictures are read as a few letters too. */
const LEAST_CHARACTERS = 50;

/** The text of a document's pages; empty when they hold none. The first pages tell the language. */
export async function ocrPdfPages(
  engine: OcrEngine,
  pages: number,
  pageImage: PageImage,
  onProgress: OnProgress = () => {},
  parallel = 1,
  bookText: Scan["bookText"] = async (recognised, words) => assembleOcrText(recognised, joinOcrLines, words),
): Promise<string> {
  const open = async (languages: readonly OcrLanguage[]) => {
    const startedAt = performance.now();
    onProgress({ stage: "loading", page: 0, pages });
    const session = await engine.open(languages, parallel, (download) =>
      onProgress({ stage: "loading", page: 0, pages, download }),
    );
    clientLogger.info("ocr engine ready", {
      languages: languages.length,
      parallel: session.parallel,
      ms: Math.round(performance.now() - startedAt),
    });
    return session;
  };
  const languageOf = async (reader: OcrSession, firstPass: boolean) => {
    const startedAt = performance.now();
    onProgress({ stage: "language", page: 0, pages });
    const lines: OcrLine[] = [];
    let found = 0;
    for (let page = 1; page <= Math.min(pages, MOST_SAMPLED_PAGES); page += 1) {
      const sample = await reader.sample(await pageImage(page));
      found += textOf(sample).length;
      lines.push(...reliableLines(sample));
      if (found >= SAMPLE_CHARACTERS) break;
    }
    const language = await detectOcrLanguage(textOf(lines));
    const confidence = meanConfidence(lines);
    const ms = Math.round(performance.now() - startedAt);
    clientLogger.info("ocr sample confidence", { firstPass, language: language ?? null, confidence, ms });
    const isSure = confidence >= OCR_SAMPLE_MIN_CONFIDENCE && language && engine.firstPass.includes(language);
    return !firstPass || isSure ? language : undefined;
  };

  const readable = await engine.languages();
  let reader = await open(await generalLanguages(engine));
  let language = await languageOf(reader, true);
  if (!language) {
    reader = await open(readable);
    language = await languageOf(reader, false);
  }
  if (language && !readable.includes(language)) throw new UnknownLanguageError(language);
  if (language) reader = await open([language]);
  const words = language && (await engine.wordsOf(language));

  onProgress({ stage: "pages", page: 0, pages });
  const recognised = await recognizeAllPages(reader, pages, pageImage, (done) =>
    onProgress({ stage: "pages", page: done, pages }),
  );
  const assembled =
    language === "ko" ? assembleOcrText(recognised, await loadKiwiGlue()) : await bookText(recognised, words);
  // The French put a blank there.
  const text = language === "fr" ? assembled : closeMarks(assembled);
  if (language || readable.length === OCR_LANGUAGES.length) return text;
  // Recognizers find letters that they know in every script.
  const found = await detectOcrLanguage(text);
  if (found && readable.includes(found)) return text;
  if (text.length < LEAST_CHARACTERS) return "";
  throw new UnknownLanguageError(found);
}

/** What a document is taken for until a sample tells its language. */
export async function generalLanguages(engine: OcrEngine): Promise<OcrLanguage[]> {
  const readable = await engine.languages();
  return engine.firstPass.filter((language) => readable.includes(language));
}

/** Reads all pages, several at once. Their lines come in the order of the pages. */
export async function recognizeAllPages(
  session: OcrSession,
  pages: number,
  pageImage: PageImage,
  onDone: (done: number) => void,
): Promise<OcrLine[][]> {
  const recognised: OcrLine[][] = [];
  let next = 1;
  let done = 0;
  const work = async () => {
    while (next <= pages) {
      const page = next;
      next += 1;
      const startedAt = performance.now();
      recognised[page - 1] = await session.recognize(await pageImage(page));
      clientLogger.info("pdf ocr page", { page, pages, ms: Math.round(performance.now() - startedAt) });
      done += 1;
      onDone(done);
    }
  };
  await Promise.all(Array.from({ length: Math.min(session.parallel, pages) }, work));
  return recognised;
}

const textOf = (lines: readonly OcrLine[]) => lines.map(({ text }) => text).join("\n");
