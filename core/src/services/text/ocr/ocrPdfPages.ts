import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { OcrProgress } from "#core/base/registry/platform.ts";
import { assembleOcrText, joinOcrLines } from "./assembleOcrText.ts";
import { detectOcrLanguage } from "./detectOcrLanguage.ts";
import { loadKiwiGlue } from "./loadKiwiGlue.ts";
import { meanConfidence } from "./meanConfidence.ts";
import type { OcrEngine, OcrImage, OcrLine, OcrSession } from "./ocrEngine.ts";
import { OCR_LANGUAGES, type OcrLanguage } from "./ocrLanguages.ts";

type OnProgress = (progress: OcrProgress) => void;
/** By number, from 1. */
type PageImage = (page: number) => Promise<OcrImage>;

/** Below this, a sample may have been read by a recognizer that doesn't know its language. */
const OCR_SAMPLE_MIN_CONFIDENCE = 92;

/**
 * The text of a document's pages; empty when they hold none, or none in a language that this build can read. The first
 * page tells the language.
 */
export async function ocrPdfPages(
  engine: OcrEngine,
  pages: number,
  pageImage: PageImage,
  onProgress: OnProgress = () => {},
  parallel = 1,
): Promise<string> {
  const workers = Math.min(parallel, pages);
  let session: OcrSession | undefined;
  const open = async (languages: readonly OcrLanguage[], count: number) => {
    const startedAt = performance.now();
    onProgress({ stage: "loading", page: 0, pages });
    await session?.close();
    session = undefined;
    session = await engine.open(languages, count, (download) =>
      onProgress({ stage: "loading", page: 0, pages, download }),
    );
    clientLogger.info("ocr engine ready", {
      languages: languages.length,
      parallel: session.parallel,
      ms: Math.round(performance.now() - startedAt),
    });
    return session;
  };
  const languageOf = async (reader: OcrSession, image: OcrImage, firstPass: boolean) => {
    const startedAt = performance.now();
    onProgress({ stage: "language", page: 0, pages });
    const lines = await reader.sample(image);
    const language = await detectOcrLanguage(lines.map(({ text }) => text).join("\n"));
    const confidence = meanConfidence(lines);
    const ms = Math.round(performance.now() - startedAt);
    clientLogger.info("ocr sample confidence", { firstPass, language: language ?? null, confidence, ms });
    const isSure = confidence >= OCR_SAMPLE_MIN_CONFIDENCE && language && engine.firstPass.includes(language);
    return !firstPass || isSure ? language : undefined;
  };

  try {
    const readable = await engine.languages();
    const general = engine.firstPass.filter((language) => readable.includes(language));
    const firstImage = await pageImage(1);
    let reader = await open(general, 1);
    let language = await languageOf(reader, firstImage, true);
    if (!language) {
      reader = await open(readable, workers);
      language = await languageOf(reader, firstImage, false);
    }
    if (language && !readable.includes(language)) return "";
    if (language) reader = await open([language], workers);
    const joiner = language === "ko" ? await loadKiwiGlue() : joinOcrLines;

    onProgress({ stage: "pages", page: 0, pages });
    const recognised = await recognizeAllPages(
      reader,
      pages,
      (page) => (page === 1 ? Promise.resolve(firstImage) : pageImage(page)),
      (page) => onProgress({ stage: "pages", page, pages }),
    );
    const text = assembleOcrText(recognised, joiner);
    if (language || readable.length === OCR_LANGUAGES.length) return text;
    // Recognizers find letters that they know in every script.
    const found = await detectOcrLanguage(text);
    return found && readable.includes(found) ? text : "";
  } finally {
    await session?.close();
  }
}

/** In the order of the pages, whatever order they are done in. */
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
      const image = await pageImage(page);
      recognised[page - 1] = await session.recognize(image);
      // The garbage collector doesn't see how large it is, and would leave hundreds of them.
      if ("getContext" in image) image.width = 0;
      else if ("close" in image) image.close();
      clientLogger.info("pdf ocr page", { page, pages, ms: Math.round(performance.now() - startedAt) });
      done += 1;
      onDone(done);
    }
  };
  await Promise.all(Array.from({ length: Math.min(session.parallel, pages) }, work));
  return recognised;
}
