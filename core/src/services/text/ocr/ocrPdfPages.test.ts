import { expect, test, vi } from "vitest";
import type { OcrProgress } from "#core/base/registry/platform.ts";
import { detectChineseScript } from "./detectOcrLanguage.ts";
import type { OcrEngine, OcrImage, OcrLine } from "./ocrEngine.ts";
import { OCR_LANGUAGES, type OcrLanguage } from "./ocrLanguages.ts";
import { ocrPdfPages } from "./ocrPdfPages.ts";
import { UnknownLanguageError } from "./UnknownLanguageError.ts";

vi.mock("./loadKiwiGlue.ts", () => ({ loadKiwiGlue: async () => (lines: readonly string[]) => lines.join("") }));

const GERMAN = "Der alte Mann ging langsam zum Hafen, weil er das Schiff sehen wollte und der Regen nachließ.";
const RUSSIAN = "Старик медленно шёл к пристани, потому что хотел увидеть корабль. Мы были рады.";
const TRADITIONAL = "老人想看看那條船，所以他慢慢地走到了港口。他說這條船很好，大家都喜歡它。";
const GENERAL = OCR_LANGUAGES.filter((language) => language !== "ru" && language !== "ko");

const line = (text: string, confidence: number): OcrLine => ({
  text,
  confidence,
  bbox: { x0: 0, y0: 0, x1: 100, y1: 10 },
});

/** Reads the same text on each page; the sample's confidence is given. */
function engine(text: string, confidence: number, readable: readonly OcrLanguage[] = OCR_LANGUAGES) {
  const opened: string[] = [];
  const fake: OcrEngine = {
    firstPass: GENERAL,
    languages: async () => readable,
    wordsOf: async (language) => new Set(language === "en" ? ["gate"] : []),
    open: async (languages, parallel = 1, onDownload) => {
      onDownload?.({ received: 5, total: 9 });
      opened.push(`${languages.length > 1 ? languages.length : languages[0]} × ${parallel}`);
      return {
        parallel,
        ready: async () => {},
        // The first pages take longest.
        recognize: async (image) => {
          const { page } = image as unknown as { page: number };
          for (let wait = page; wait < 9; wait += 1) await Promise.resolve();
          return [line(`${text} ${"abc"[page - 1]}.`, 95)];
        },
        recognizeLine: async () => [],
        sample: async () => [line(text, confidence)],
      };
    },
    dispose: () => {},
  };
  return { fake, opened };
}

test.each([
  ["a sure sample tells the language", GERMAN, 92, ["10 × 2", "de × 2"]],
  ["an unsure one is read by all", GERMAN, 91.9, ["10 × 2", "12 × 2", "de × 2"]],
  ["another script too", RUSSIAN, 99, ["10 × 2", "12 × 2", "ru × 2"]],
  ["Chinese has two scripts", TRADITIONAL, 99, ["10 × 2", "zh-Hant × 2"]],
  ["without a language all read on", "12 34", 99, ["10 × 2", "12 × 2"]],
])("%s", async (_what, text, confidence, sessions) => {
  const { fake, opened } = engine(text, confidence);
  const progress = new Set<string>();
  const downloads = new Set<string>();
  const pageImage = async (page: number) => {
    if (page > 3) throw new Error("no such page");
    return { page } as unknown as OcrImage;
  };
  const tell = ({ stage, page, pages, download }: OcrProgress) => {
    progress.add(`${stage} ${page} of ${pages}`);
    if (download) downloads.add(`${stage} ${download.received} of ${download.total}`);
  };
  const book = await ocrPdfPages(fake, 3, pageImage, tell, 2);
  expect([...downloads]).toEqual(["loading 5 of 9"]);
  expect(opened).toEqual(sessions);
  expect(book).toBe([`${text} a.`, `${text} b.`, `${text} c.`].join("\n\n"));
  const counted = [0, 1, 2, 3].map((page) => `pages ${page} of 3`);
  expect([...progress]).toEqual(["loading 0 of 3", "language 0 of 3", ...counted]);
});

test.each([
  ["a title page", "Les femmes savantes. Comédie de Molière en cinq actes et en vers.", 95],
  ["a picture", "l. Ш7 ; ..i", 30],
])("%s doesn't tell the language, the first pages together do", async (_what, title, confidence) => {
  const { fake, opened } = engine(GERMAN, 95);
  const { open } = fake;
  const sampled: number[] = [];
  fake.open = async (...request) => ({
    ...(await open(...request)),
    sample: async (image) => {
      const { page } = image as unknown as { page: number };
      sampled.push(page);
      return [page === 1 ? line(title, confidence) : line(GERMAN.repeat(4), 95)];
    },
  });
  await ocrPdfPages(fake, 3, async (page) => ({ page }) as unknown as OcrImage);
  expect([opened, sampled]).toEqual([
    ["10 × 1", "de × 1"],
    [1, 2],
  ]);
});

test.each([
  ["French keeps the blank before its marks", "Les femmes savantes ! Où vont-elles, et pourquoi donc ?", " ?"],
  ["German loses it", "Der alte Mann ging langsam zum Hafen ! Wohin wollte er denn ?", "denn?"],
])("%s", async (_what, text, end) => {
  const { fake } = engine(text, 95);
  const book = await ocrPdfPages(fake, 1, async () => ({ page: 1 }) as unknown as OcrImage);
  expect(book).toContain(`${end} a.`);
});

/** What a recognizer makes of Russian when it only knows other letters. */
const NONSENSE =
  "CTapHK MeWIeHHO 川eJ K IpHCTaHH, IOTOMy YTO XOTeJI yBHIeTb KOpa6Jb. MbI 6bIIH paIbI, YTO OH IpHeJI K HaM.";
const ENGLISH = "The old man walked slowly to the harbour because he wanted to see the ship from the north.";

test.each([
  ["a language that this build can't read", GERMAN, 95, "UnknownLanguageError"],
  ["one that it takes for another", NONSENSE, 86, "UnknownLanguageError"],
  ["a few stains", "1l .", 86, ""],
  ["an unsure sample in a language that it knows", ENGLISH, 50, `${ENGLISH} a.`],
])("%s", async (_what, text, confidence, result) => {
  const { fake } = engine(text, confidence, ["en", "zh-Hans"]);
  const reading = ocrPdfPages(fake, 1, async () => ({ page: 1 }) as unknown as OcrImage);
  expect(await reading.catch(({ name }) => name)).toBe(result);
});

test("a book in a language that this build can't read is refused, though its first page doesn't tell", async () => {
  const { fake } = engine(GERMAN, 95, ["en", "zh-Hans"]);
  const { open } = fake;
  fake.open = async (...request) => ({ ...(await open(...request)), sample: async () => [line("12 34", 95)] });
  const reading = ocrPdfPages(fake, 1, async () => ({ page: 1 }) as unknown as OcrImage);
  await expect(reading).rejects.toThrow(UnknownLanguageError);
});

test("the lines of Korean are put together by who knows its words", async () => {
  const { fake } = engine("나는 어제 저녁에 친구와 함께 바다를 보러 갔다", 95);
  const { open } = fake;
  const recognize = async () => [line("바다를 보러 갔", 95), line("다.", 95)];
  fake.open = async (...request) => ({ ...(await open(...request)), recognize });
  expect(await ocrPdfPages(fake, 1, async () => ({}) as OcrImage)).toBe("바다를 보러 갔다.");
});

test("the words of the book's language settle what isn't clear", async () => {
  const { fake } = engine(ENGLISH, 95);
  const { open } = fake;
  fake.open = async (...request) => ({
    ...(await open(...request)),
    recognize: async () => [
      { ...line("At the gute.", 95), doubts: [{ word: "gute", others: [{ word: "gate", chance: 0.4 }] }] },
    ],
  });
  expect(await ocrPdfPages(fake, 1, async () => ({}) as OcrImage)).toBe("At the gate.");
});

test("a text in simplified characters may quote a few others", async () => {
  expect(await detectChineseScript("他说这个汉语词写作「漢語」，而我们读过书。")).toBe("zh-Hans");
});
