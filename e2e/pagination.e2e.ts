import { beforeAll, expect, test } from "vitest";
import german from "#locales/main/de.ts";
import japanese from "#locales/main/ja.ts";
import korean from "#locales/main/ko.ts";
import russian from "#locales/main/ru.ts";
import chinese from "#locales/main/zh.ts";
import { openBook } from "./app/reader.ts";
import { startWithBooks } from "./startWithBooks.ts";

let shelf: Awaited<ReturnType<typeof startWithBooks>>;
beforeAll(async () => {
  shelf = await startWithBooks();
});

type Catalog = { [name: string]: string | Catalog };

function textsOf(catalog: Catalog): string[] {
  return Object.values(catalog).flatMap((entry) => (typeof entry === "string" ? entry : textsOf(entry)));
}

/** For languages that the program's texts aren't written in. */
function sentencesOf(text: string, blank = " "): Catalog {
  const words = text.split(" ");
  const sentence = (at: number) =>
    Array.from({ length: 3 + ((at * 7) % 17) }, (_, word) => words[(at * 5 + word * 3) % words.length]).join(blank);
  return Object.fromEntries(Array.from({ length: 500 }, (_, at) => [at, sentence(at)]));
}

/**
 * The program's own texts make paragraphs of all lengths, with chapters, broken lines and quotations among them. The rounds
 * of a long book aren't broken in the same places.
 */
function bookOf(catalog: Catalog, end: string, rounds = 1): string {
  const texts = textsOf(catalog).map((text) => (/[.!?…。！？]$/.test(text) ? text : text + end));
  const sentences = Array(rounds).fill(texts).flat();
  let book = "Chapter 1\n\n";
  for (const [at, sentence] of sentences.entries()) {
    if (at % 90 === 89) book += `\n\nChapter ${(at + 1) / 90 + 1}\n\n`;
    else if (at % 11 === 0 || at % 7 === 3) book += "\n\n";
    else if (at % 13 === 0) book += "\n";
    else if (end === ".") book += " ";
    book += at % 17 === 0 ? `“${sentence}”` : sentence;
  }
  return book;
}

interface ReadPages {
  texts: string[];
  /** How far each page's text reaches below its frame. */
  overflows: number[];
  /** How much of its frame each page fills, but for those that a new chapter has cut short. */
  filled: number[];
}

/** Turns through the whole book, in the page itself: from outside each turn would take many times as long. */
async function readAllPages(): Promise<ReadPages> {
  const indicator = () => document.querySelector('[data-testid="page-indicator"]')?.textContent ?? "";
  const until = async (holds: () => boolean) => {
    // After the frame, not in it: there the page still gets its place.
    while (!holds()) await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  };
  await until(() => /^\d+ \/ \d+$/.test(indicator()));
  const count = Number(indicator().split(" / ")[1]);
  const read: ReadPages = { texts: [], overflows: [], filled: [] };
  for (let page = 1; ; page += 1) {
    await until(() => indicator() === `${page} / ${count}`);
    const sheet = document.querySelector('[data-testid="reader-page"]') as HTMLElement;
    const content = sheet.querySelector(".reader-content") as HTMLElement;
    read.texts.push(content.textContent);
    read.overflows.push(sheet.scrollHeight - sheet.clientHeight);
    if (content.firstElementChild?.matches(".el-chapter-head")) read.filled.pop();
    if (page < count) read.filled.push(content.offsetHeight / Number.parseFloat(getComputedStyle(sheet).height));
    if (page === count) return read;
    document.body.dispatchEvent(new KeyboardEvent("keydown", { key: "ArrowRight", bubbles: true }));
  }
}

const withoutSpaces = (text: string) => text.replace(/\s+/g, "");

interface PageFormat {
  width: number;
  height: number;
  fontSize: number;
}

/** Gives the texts of the pages. */
async function expectWholePages(
  language: string,
  text: string,
  { width, height, fontSize }: PageFormat,
): Promise<string[]> {
  const { program } = shelf;
  await program.page.setViewportSize({ width, height });
  const title = `${language}-${text.length}-${fontSize}`;
  await openBook(program, shelf.addLocalBook(title, text, { fontSize }, language));
  expect(await program.page.locator(".rh-title").textContent()).toBe(title);
  const read = await program.page.evaluate(readAllPages);
  const context = `${width} × ${height}, ${fontSize} px`;
  expect(
    read.overflows.filter((overflow) => overflow > 0),
    context,
  ).toEqual([]);
  expect(Math.min(...read.filled), context).toBeGreaterThan(0.7);
  // Behind an ellipsis stand two characters that nobody sees.
  expect(withoutSpaces(read.texts.join("").replaceAll("\u200C", "")) === withoutSpaces(text), context).toBe(true);
  return read.texts;
}

const hindi = sentencesOf("बारिश हो रही थी और बूढ़ा मछुआरा समुद्र के किनारे अकेला बैठा था");

test.each([
  ["de", german, "."],
  ["ru", russian, "."],
  ["ko", korean, "."],
  ["zh", chinese, "。"],
  ["ja", japanese, "。"],
  ["hi", hindi, "।"],
  ["ar", sentencesOf("كان الصياد العجوز يجلس وحده على شاطئ البحر وينظر إلى القوارب البعيدة"), "."],
  ["th", sentencesOf("ฝนตก และ ชาวประมงแก่ นั่ง อยู่คนเดียว ริมทะเล มองดูเรือ ที่อยู่ไกลออกไป"), "."],
])("a book in %s fills its pages, and none overflows", async (language, catalog, end) => {
  const text = bookOf(catalog, end);
  await expectWholePages(language, text, { width: 1280, height: 800, fontSize: 20 });
  await expectWholePages(language, text, { width: 760, height: 640, fontSize: 15 });
  await expectWholePages(language, text, { width: 1000, height: 900, fontSize: 27 });
});

const wrapLines = (text: string) => text.replace(/.{1,70} /g, "$&\n");

test.each([
  ["a book in de", "de", german, ".", (text: string) => text],
  ["a book in de with lines of 70 letters", "de", german, ".", wrapLines],
  ["a book in hi", "hi", hindi, "।", (text: string) => text],
  ["a book in ja", "ja", japanese, "。", (text: string) => text],
])("so does %s of 250,000 characters", async (_name, language, catalog, end, write) => {
  const text = write(bookOf(catalog, end, Math.ceil(250_000 / bookOf(catalog, end).length)));
  await expectWholePages(language, text, { width: 1280, height: 1000, fontSize: 15 });
  expect(shelf.program.log()).not.toContain("the measurement worker is no help");
});

const MARKED = [
  "日本語 の 「そうか。」 （はい） 、 『本』 ！？ …… ―― Tokyo 2024年 々 ・ カタカナ ー 〈か〉 ： 、『え』 と言った 。「いや」",
  "A4 ！　 “引用” ）、 50% っょ 漢字 《名》 ；「 か 10:30 ・・・ 「え、」",
].join(" ");

const LATIN =
  '日本語の get(a, 12) 「Hello, world.」 (jam) "Ave" です。 Node.js 18.2 {query} foo-bar と言った VAT （Wa） “Yes” のように、 if (f < 7) は、 次の';

test.each([
  ["marks", MARKED, ""],
  ["Latin words", LATIN, " "],
])(
  "the end of a long Japanese book changes none of the pages before, however many %s they have",
  async (_what, words, blank) => {
    const text = bookOf(sentencesOf(words, blank), "。", 14);
    const format = { width: 1280, height: 1000, fontSize: 15 };
    const found = await expectWholePages("ja", text, format);
    expect(shelf.program.log()).not.toContain("the measurement worker is no help");
    // Short enough to be drawn.
    const drawn = await expectWholePages("ja", text.slice(0, text.lastIndexOf("\n\n", 200_000)), format);
    expect(drawn.slice(0, -1)).toEqual(found.slice(0, drawn.length - 1));
  },
);
