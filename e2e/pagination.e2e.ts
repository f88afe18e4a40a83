/*
 * Lays out books of many scripts, sizes and lengths in the running program and checks that the
 * pages are full, don't overflow and lose no text. The books are made from the program's own texts
 * or from shuffled words, in the same way at each run. `expectWholePages` puts one on the shelf,
 * learns from the database which sentence begins each page, then has `readAllPages` turn and
 * measure the pages in the browser. The tests share one program, so the window size, the shelf and
 * the log carry over from one test to the next.
 */
import { createHash } from "node:crypto";
import { beforeAll, expect, test } from "vitest";
import german from "#locales/main/de.ts";
import japanese from "#locales/main/ja.ts";
import korean from "#locales/main/ko.ts";
import russian from "#locales/main/ru.ts";
import chinese from "#locales/main/zh.ts";
import { enlargeText, openBook, pageCount } from "./app/reader.ts";
import { openFromShelf } from "./app/shelf.ts";
import { confirmUpload, pickFile } from "./app/upload.ts";
import { startWithBooks } from "./startWithBooks.ts";

let shelf: Awaited<ReturnType<typeof startWithBooks>>;
beforeAll(async () => {
  shelf = await startWithBooks();
});

type Catalog = { [name: string]: string | Catalog };

function textsOf(catalog: Catalog): string[] {
  return Object.values(catalog).flatMap((entry) => (typeof entry === "string" ? entry : textsOf(entry)));
}

/** Makes sentences for languages that the program's texts aren't written in. */
function sentencesOf(text: string, blank = " "): Catalog {
  const words = text.split(" ");
  // The length goes from 3 to 19 words, and the remainder keeps the index within the list.
  // Sentence 0 has the words 0, 3 and 6; sentence 1 has 3 + 7 = 10 words, beginning with 5, 8 and
  // 11, each modulo the number of words.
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
  // `at` counts through all rounds, and the first break that fits wins. Sentence 89 comes after
  // the heading "Chapter 2" (90 / 90 + 1), sentence 11 begins a paragraph, 13 only a line, and 17
  // stands in quotation marks.
  for (const [at, sentence] of sentences.entries()) {
    if (at % 90 === 89) book += `\n\nChapter ${(at + 1) / 90 + 1}\n\n`;
    else if (at % 11 === 0 || at % 7 === 3) book += "\n\n";
    else if (at % 13 === 0) book += "\n";
    else if (end === ".") book += " ";
    book += at % 17 === 0 ? `“${sentence}”` : sentence;
  }
  return book;
}

interface ReadPage {
  text: string;
  /** How far the page can be scrolled. */
  overflow: number;
  /** The room below the page's last line. */
  room: number;
  /**
   * How much room the page's first sentence would have taken on the page before. Nothing but a heading begins a page
   * without need.
   */
  needed: number;
}

/**
 * Turns through the whole book, in the page itself: from outside each turn would take many times as long. Gets the lengths
 * of the sentences that the pages begin with.
 */
async function readAllPages(firstSentences: readonly number[]): Promise<ReadPage[]> {
  // `evaluate` carries this function's source into the browser, where nothing from this module
  // exists. So the helpers are declared inside, and the lengths come in as an argument.
  const indicator = () => document.querySelector('[data-testid="page-indicator"]')?.textContent ?? "";
  const until = async (holds: () => boolean) => {
    // Waits until after the frame, since the page still gets its place in it.
    while (!holds()) await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  };
  const px = (length: string) => Number.parseFloat(length);
  const firstLines = (content: HTMLElement, length: number) => {
    const range = document.createRange();
    const walker = document.createTreeWalker(content, NodeFilter.SHOW_TEXT);
    const first = walker.nextNode() as Text;
    let [node, end] = [first, length];
    // The sentence can run over several text nodes: with nodes of 5 and 10 characters, a length of
    // 12 ends at offset 7 of the second. The page must hold at least `length` characters, or the
    // walker runs out.
    while (end > node.length) {
      end -= node.length;
      node = walker.nextNode() as Text;
    }
    range.setStart(first, 0);
    range.setEnd(node, end);
    const { height } = range.getBoundingClientRect();
    return Math.ceil(height / px(getComputedStyle(content).lineHeight));
  };

  const read: ReadPage[] = [];
  /** Whether the paragraph is verse, which stands half a line apart from what follows. */
  let isVerse = false;
  for (const [at, firstSentence] of firstSentences.entries()) {
    // The total is compared too. If the program counts other pages than the database has, this
    // waits until the test runs out of time.
    await until(() => indicator() === `${at + 1} / ${firstSentences.length}`);
    const sheet = document.querySelector('[data-testid="reader-page"]') as HTMLElement;
    const content = sheet.querySelector(".reader-content") as HTMLElement;
    const [first, last] = [content.firstElementChild, content.lastElementChild] as HTMLElement[];
    const lineHeight = px(getComputedStyle(content).lineHeight);
    const bottom = (last as HTMLElement).getBoundingClientRect().bottom - content.getBoundingClientRect().top;
    // A heading needs infinite room, so the page before it never counts as ended too early. For
    // other pages it is the lines of the first sentence times the line height, plus half a line if
    // verse ended the page before or begins this one: 2 lines of 30 pixels need 60, or 75 next to
    // verse.
    read.push({
      text: content.textContent,
      overflow: sheet.scrollHeight - sheet.clientHeight,
      room: px(getComputedStyle(sheet).height) - bottom,
      needed: first?.matches("h2")
        ? Number.POSITIVE_INFINITY
        : (firstLines(content, firstSentence) + (isVerse || first?.matches("[data-lines]") ? 0.5 : 0)) * lineHeight,
    });
    // Set after the page is recorded, so that on the next page it still tells how the one before
    // ended.
    isVerse = last?.matches("[data-lines]") ?? false;
    document.body.dispatchEvent(new KeyboardEvent("keydown", { key: "ArrowRight", bubbles: true }));
  }
  return read;
}

const withoutSpaces = (text: string) => text.replace(/\s+/g, "");

interface PageFormat {
  width: number;
  height: number;
  fontSize: number;
}

/** Gives the texts of the pages. `correct` gives each paragraph as the reader has corrected it. */
async function expectWholePages(
  language: string,
  text: string,
  { width, height, fontSize }: PageFormat,
  correct = (paragraph: string, _at: number) => paragraph,
): Promise<string[]> {
  const { program } = shelf;
  await program.page.setViewportSize({ width, height });
  // Language, length and size tell the books on the shared shelf apart. The title in the reader is
  // checked against this before anything is measured.
  const title = `${language}-${text.length}-${fontSize}`;
  const bookId = shelf.addLocalBook(title, text, { fontSize }, language);
  const paragraphs = text.split("\n\n");
  const corrections = paragraphs.map((originalText, at) => ({ originalText, text: correct(originalText, at) }));
  shelf.correctParagraphs(
    bookId,
    corrections.filter((paragraph) => paragraph.text !== paragraph.originalText),
  );
  await openBook(program, bookId);
  expect(await program.page.locator(".rh-title").textContent()).toBe(title);
  // The argument is awaited first, so all pages are stored before the first is turned. The book is
  // looked up by its original text, not the corrected one.
  const read = await program.page.evaluate(readAllPages, await firstSentences(text, fontSize));
  const context = `${width} × ${height}, ${fontSize} px`;
  expect(
    read.filter(({ overflow, room }) => overflow > 0 || room < -1),
    context,
  ).toEqual([]);
  // A page ends early if the next one's first sentence would have fitted: a room of 70 pixels is
  // too much if 60 were needed, but right if 90 were. The last page has no next one, and no room
  // exceeds infinity.
  const early = read.filter(({ room }, at) => room > (read[at + 1]?.needed ?? Number.POSITIVE_INFINITY));
  // Lines of words are measured a pixel narrower than they are, so here and there a page has room for one more.
  expect(early.length / read.length, context).toBeLessThanOrEqual(/ja|zh/.test(language) ? 0 : 0.15);
  // Behind an ellipsis stand two characters that aren't seen.
  const shown = read.map((page) => page.text);
  const expected = corrections.map((paragraph) => paragraph.text).join("");
  // White space may change where lines and paragraphs break, but a lost, doubled or misplaced word
  // makes the texts differ. They are compared before `expect` sees them, so a failure doesn't
  // print two whole books.
  expect(withoutSpaces(shown.join("").replaceAll("\u200C", "")) === withoutSpaces(expected), context).toBe(true);
  return shown;
}

/** How long the sentence is that each page of a text begins with, once all pages are stored. */
async function firstSentences(text: string, fontSize: number): Promise<number[]> {
  const count = await pageCount(shelf.program);
  const database = shelf.program.database();
  const isStored = database.prepare("SELECT 1 FROM sentence_meta WHERE content_hash LIKE ? AND font_size = ?").pluck();
  // The stored hash begins with the MD5 of the text and may go on after it, hence the `%`.
  const hash = `${createHash("md5").update(text).digest("hex")}%`;
  await expect.poll(() => isStored.get(hash, fontSize)).toBe(1);
  const sentences = database
    .prepare(
      "SELECT page_number AS page, display_text AS text FROM sentences_real WHERE content_hash LIKE ? ORDER BY sentence_idx",
    )
    .all(hash) as { page: number; text: string }[];
  // `groupBy` keeps the order in which it meets the pages and their sentences. As the rows are
  // sorted by sentence, the groups stand in reading order and the first of each is the one that
  // begins the page. A page without a sentence would shift all lengths after it, so the number of
  // groups has to match the count.
  const pages = [...Map.groupBy(sentences, ({ page }) => page).values()];
  expect(pages).toHaveLength(count);
  return pages.map(([first]) => (first?.text ?? "").trimEnd().length);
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

test("so does one whose paragraphs the reader has corrected", async () => {
  const isWhole = (paragraph: string) => !paragraph.includes("\n") && paragraph.length > 60;
  // By its place, a long paragraph is doubled behind a new sentence, cut to 50 characters, emptied
  // or left as it is. Headings and paragraphs with broken lines stay, as `isWhole` refuses them,
  // and unchanged ones aren't stored as corrections.
  await expectWholePages("de", bookOf(german, "."), { width: 1280, height: 800, fontSize: 18 }, (paragraph, at) =>
    isWhole(paragraph)
      ? ([`Neu. ${paragraph} ${paragraph}`, paragraph.slice(0, 50), "", paragraph][at % 4] as string)
      : paragraph,
  );
});

test.each([
  [
    "that is a single paragraph",
    { width: 1280, height: 1000, fontSize: 14 },
    (text: string) => text.replace(/\n+/g, " "),
  ],
  ["on small pages", { width: 900, height: 420, fontSize: 19 }, (text: string) => text],
])("so does one %s", async (_name, format, write) => {
  await expectWholePages("de", write(bookOf(german, ".")), format);
});

test("no mark on a word moves the text, as pages are laid out without any", async () => {
  const { program } = shelf;
  await openBook(program, shelf.addLocalBook("marks", bookOf(german, "."), { fontSize: 20 }, "de"));
  const [marks, moving] = await program.page.evaluate(() => {
    const words = [...document.querySelectorAll<HTMLElement>(".reader-content [data-word]")];
    const places = () => words.map((word) => JSON.stringify(word.getBoundingClientRect())).join();
    const before = places();
    // Every attribute for which the style sheet draws a word otherwise.
    const rules = [...document.styleSheets].flatMap(({ cssRules }) => [...cssRules]);
    const selectors = rules.map((rule) => (rule instanceof CSSStyleRule ? rule.selectorText : "")).join();
    const marks = [...selectors.matchAll(/\.clickable-word\[([\w-]+)(?:="(\w+)")?\]/g)];
    // Each mark is set on all words, and one changed box among them is enough to count. It is
    // taken off before the next, so that marks don't add up. From `[data-kind="noted"]` come the
    // name and the value; an attribute without a value in its selector gets "12".
    const moving = marks.filter(([, name = "", value = "12"]) => {
      for (const word of words) word.setAttribute(name, value);
      const hasMoved = places() !== before;
      for (const word of words) word.removeAttribute(name);
      return hasMoved;
    });
    return [marks, moving].map((found) => found.map(([selector]) => selector));
  });
  // If the search through the style sheets found no marks, nothing could move and the next check
  // would hold without having tested anything.
  expect(marks).toContain('.clickable-word[data-kind="noted"]');
  expect(moving).toEqual([]);
});

test("a book that was laid out before it was opened has the pages that it gets afterwards", async () => {
  const { program } = shelf;
  const { page } = program;
  await page.setViewportSize({ width: 1280, height: 800 });
  await program.goTo("/");
  const text = bookOf(japanese, "。");
  // The watch begins before the file is picked and is awaited before the upload is confirmed, so
  // the hidden layout has to come while the book isn't open yet.
  const isLaidOut = program.glimpse('[style*="visibility: hidden"] [data-reader-probe]');
  // The program gets the reader ready when the window has nothing else to do.
  await page.evaluate(() => new Promise((resolve) => setTimeout(() => requestIdleCallback(resolve), 1000)));
  await pickFile(program, "ahead.txt", text);
  await isLaidOut;
  await confirmUpload(program);
  await openFromShelf(program, "ahead");
  const found = await firstSentences(text, 20);
  await enlargeText(program);
  // Other pages at size 21 show that the text was really laid out anew, so the match after the way
  // back to 20 isn't just the first layout left in place.
  expect(await firstSentences(text, 21)).not.toEqual(found);
  await page.locator('[data-instance="font-slider-decrease"]').click();
  expect(await firstSentences(text, 20)).toEqual(found);
});

/**
 * Takes as many characters as it can, up to 70, that end before a blank, and breaks after the
 * blank. `$&` puts the match back, so nothing is lost, and the dot doesn't cross the line breaks
 * that are there already.
 */
const wrapLines = (text: string) => text.replace(/.{1,70} /g, "$&\n");

test.each([
  ["a book in de", "de", german, ".", (text: string) => text],
  ["a book in de with lines of 70 letters", "de", german, ".", wrapLines],
  ["a book in hi", "hi", hindi, "।", (text: string) => text],
  ["a book in ja", "ja", japanese, "。", (text: string) => text],
])("so does %s of 250,000 characters", async (_name, language, catalog, end, write) => {
  // The rounds are rounded up: if one had 60,000 characters, 250,000 would take 5.
  const text = write(bookOf(catalog, end, Math.ceil(250_000 / bookOf(catalog, end).length)));
  await expectWholePages(language, text, { width: 1280, height: 1000, fontSize: 15 });
  expect(shelf.program.log()).not.toContain("the measurement worker is no help");
});

/**
 * The blanks only separate the pieces for `sentencesOf`, which joins them again without any. Its
 * steps through the list bring each mark next to changing neighbours.
 */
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
    // The text is cut so that it is short enough to be drawn.
    const drawn = await expectWholePages("ja", text.slice(0, text.lastIndexOf("\n\n", 200_000)), format);
    // The shorter text ends at the last paragraph break at or before character 200,000, so no
    // paragraph is cut in two. Its last page is left out, since the long book goes on there and
    // fills it further; the pages before must be equal one by one.
    expect(drawn.slice(0, -1)).toEqual(found.slice(0, drawn.length - 1));
  },
);
