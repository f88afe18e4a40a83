/*
 * Measures a long book through import, first layout, page turns, a change of text size, repeated
 * openings and memory use. `rows` drives the program from outside and hands small functions to
 * `page.evaluate`, which click or change the route and then poll the document until the result
 * shows. The order counts: the long book is laid out once before turns and text sizes are measured
 * in the open reader, and memory comes last, after a restart. Most figures are medians of several
 * runs.
 */
import { readFileSync } from "node:fs";
import type { Page } from "playwright-core";
import { cards, shownIds, waitForShelf } from "../../e2e/app/shelf.ts";
import { pickFile } from "../../e2e/app/upload.ts";
import { startWithBooks } from "../../e2e/startWithBooks.ts";
import { median, type Row } from "../Row.ts";
import { turnPages } from "../turnPages.ts";
import { UnwatchedPage } from "../UnwatchedPage.ts";

/**
 * The names of the rows spell this number out, so both must change together.
 */
const CHARACTERS = 1_000_000;
const RUNS = 5;
/** A change of text size waits this long for the next one. */
const DEBOUNCE_MS = 300;

/** A long book, from its file to the turn of a page. */
export async function rows(): Promise<Row[]> {
  const shelf = await startWithBooks();
  const { program } = shelf;
  const { page } = program;
  await page.setViewportSize({ width: 1280, height: 800 });

  const imports: number[] = [];
  const layouts: Layout[] = [];
  for (let run = 0; run < RUNS; run += 1) {
    // The run is the seed of the text, so no run imports the same book as one before it.
    await pickFile(program, `${run}.txt`, longText(run));
    await program.click("upload-dest-local");
    imports.push(await page.evaluate(importTime));
    await cards(program).first().waitFor();
    // Books of earlier runs stay on the shelf, so this relies on the newest one being the first.
    const [id] = await shownIds(program);
    layouts.push(await page.evaluate(layoutTimes, `/read/${id}`));
    await program.goTo("/");
  }

  // The order matters: `openingTimes` counts the second book, and the short one is opened in
  // between.
  const books = [shelf.addLocalBook("short", "Es war einmal."), shelf.addLocalBook("long", longText(0))];
  await page.evaluate(layoutTimes, `/read/${books[1]}`);
  const turns = await turnPages(page, 50);
  const resizes: number[] = [];
  // The clock in the page starts at the click and so includes the debounce: 450 ms measured there
  // count as 150 ms.
  for (let run = 0; run < RUNS; run += 1) resizes.push((await page.evaluate(resizeTime)) - DEBOUNCE_MS);
  // Needs the reader still open, because the columns are laid out inside its `.el-page`.
  const columns = await page.evaluate(columnsTime, longText(0));
  const openings = await UnwatchedPage.during(program, (page) => page.evaluate(openingTimes, books, RUNS));

  // The program has only this book open, since what other books leave in memory goes only when that is short.
  await program.restart();
  await waitForShelf(program);
  await program.page.evaluate(layoutTimes, `/read/${books[1]}`);
  const memory = process.platform === "linux" ? await memoryOfPage(program.page) : Number.NaN;
  await program.stop();
  await shelf.backend.close();

  const all = (figure: keyof Layout) => layouts.map((layout) => layout[figure]);
  const book = "a book of 1,000,000 characters";
  return [
    { name: `${book}: import of its TXT`, value: median(imports), unit: "ms", aim: 1000 },
    { name: "  opened for the first time: its first page", value: median(all("firstPage")), unit: "ms", aim: 600 },
    {
      name: "  all its pages",
      value: median(all("allPages")),
      unit: "ms",
      aim: 2000,
      besides: `in one hidden element with CSS columns ${Math.round(columns)} ms, all in one task`,
    },
    { name: "  longest wait of the window meanwhile", value: median(all("longestTask")), unit: "ms", aim: 50 },
    { name: "  opened again: its page", value: median(openings), unit: "ms", aim: 100 },
    { name: "  a turn of the page", value: median(turns), unit: "ms", aim: 16 },
    { name: "  another text size, after the last change", value: median(resizes), unit: "ms", aim: 300 },
    { name: "  memory of the page's process", value: memory, unit: "MB", aim: 250 },
  ];
}

/** Chapters, paragraphs and sentences of all lengths, another text for each seed. */
function longText(seed: number): string {
  const words =
    "der alte Fischer sah lange auf das Wasser und dachte an den Sommer in dem noch Boote im Hafen lagen".split(" ");
  // The generator must not start at 0, since each following state would then be 0 too.
  let state = seed + 1;
  const random = (below: number) => {
    // The product stays below about 1.04e14, which a number holds exactly, so a seed gives the
    // same text on each machine. Seed 0 leads to 48,271 first, and `random(8)` makes 7 of it:
    // eight sentences in the first paragraph.
    state = (state * 48_271) % 2_147_483_647;
    return state % below;
  };
  const sentence = () => Array.from({ length: 4 + random(20) }, () => words[random(words.length)]).join(" ");
  let text = "";
  // Whole paragraphs are added, so the text ends a little above the limit and not exactly on it.
  for (let paragraph = 0; text.length < CHARACTERS; paragraph += 1) {
    // Paragraph 0 begins chapter 1, paragraph 40 chapter 2.
    if (paragraph % 40 === 0) text += `Kapitel ${paragraph / 40 + 1}\n\n`;
    text += `${Array.from({ length: 1 + random(8) }, () => `Und ${sentence()}.`).join(" ")}\n\n`;
  }
  return text;
}

/** The memory of the page in megabytes, with its share of what several processes use. Only Linux tells. */
async function memoryOfPage(page: Page): Promise<number> {
  // Process information belongs to the browser and not to a page, so this takes a session with the
  // browser itself.
  const browser = await page.context().browser()?.newBrowserCDPSession();
  const processes = (await browser?.send("SystemInfo.getProcessInfo"))?.processInfo ?? [];
  // The figure in `smaps_rollup` is in kB, which the division below turns into megabytes: 204,800
  // kB are 200 MB.
  const sizes = processes
    .filter(({ type }) => type === "renderer")
    .map(({ id }) => Number(/^Pss:\s+(\d+)/m.exec(readFileSync(`/proc/${id}/smaps_rollup`, "utf8"))?.[1]));
  // The browser keeps an empty page in reserve, which is smaller.
  return Math.max(...sizes) / 1024;
}

// The functions below run in the page, so each has all it needs in itself.

/** Measures from the press on the dialog's button until the dialog is gone. */
async function importTime(): Promise<number> {
  const button = document.querySelector<HTMLElement>('[data-testid="dialog-cta"]');
  const startedAt = performance.now();
  button?.click();
  while (document.querySelector('[data-testid="upload-modal"]')) await new Promise(requestAnimationFrame);
  return performance.now() - startedAt;
}

/** How long the second book takes to open, which has its pages since its first opening. */
async function openingTimes(books: string[], runs: number): Promise<number[]> {
  const times: number[] = [];
  // `pushState` fires no event by itself, so `popstate` is sent by hand to make the program read
  // the new path.
  const show = (path: string) => {
    history.pushState({}, "", path);
    dispatchEvent(new PopStateEvent("popstate"));
  };
  // Runs once more than asked, as the first round is a warm-up that `filter` drops at the end.
  for (let run = 0; run <= runs; run += 1) {
    for (const book of books) {
      const startedAt = performance.now();
      show(`/read/${book}`);
      while (!document.querySelector(".reader-content")?.textContent) await new Promise(requestAnimationFrame);
      times.push(performance.now() - startedAt);
      // The long stay in the first round gives the program time to finish the pages; later rounds
      // need just a short rest.
      await new Promise((resolve) => setTimeout(resolve, run === 0 ? 5000 : 500));
      show("/");
      await new Promise((resolve) => setTimeout(resolve, 500));
    }
  }
  // Times alternate between the short and the long book. With five runs there are twelve, and
  // those at 3, 5, 7, 9 and 11 remain: the long book without its warm-up.
  return times.filter((_, opening) => opening > 1 && opening % 2 === 1);
}

/**
 * All in milliseconds. The first two count from the change of route, so `allPages` includes
 * `firstPage`.
 */
interface Layout {
  firstPage: number;
  allPages: number;
  longestTask: number;
}

async function layoutTimes(path: string): Promise<Layout> {
  const times: Layout = { firstPage: 0, allPages: 0, longestTask: 0 };
  const watchTasks = async () => {
    // An `allPages` of 0 means that the layout is still going on; setting it below also ends this
    // watch.
    while (times.allPages === 0) {
      const before = performance.now();
      await new Promise((resolve) => setTimeout(resolve));
      times.longestTask = Math.max(times.longestTask, performance.now() - before);
    }
  };
  await new Promise(requestAnimationFrame);
  const startedAt = performance.now();
  // Not awaited, because it ends only after the code below has set `allPages`.
  void watchTasks();
  history.pushState({}, "", path);
  dispatchEvent(new PopStateEvent("popstate"));
  while (!document.querySelector(".reader-content")?.textContent) await new Promise(requestAnimationFrame);
  times.firstPage = performance.now() - startedAt;
  const indicator = () => document.querySelector('[data-testid="page-indicator"]')?.textContent ?? "";
  // The total is known once a digit follows the slash: `1 / 950` matches, a slash without a number
  // doesn't.
  while (!/\/ \d/.test(indicator())) await new Promise(requestAnimationFrame);
  times.allPages = performance.now() - startedAt;
  return times;
}

async function resizeTime(): Promise<number> {
  const sizeOf = () => getComputedStyle(document.querySelector(".reader-content") as Element).fontSize;
  const before = sizeOf();
  const startedAt = performance.now();
  document.querySelector<HTMLElement>('[data-instance="font-slider-increase"]')?.click();
  while (sizeOf() === before) await new Promise(requestAnimationFrame);
  const time = performance.now() - startedAt;
  const indicator = () => document.querySelector('[data-testid="page-indicator"]')?.textContent ?? "";
  // Waits for the new page count outside the measured time, so that the next run starts from a
  // settled book.
  while (!/\/ \d/.test(indicator())) await new Promise(requestAnimationFrame);
  return time;
}

/** How long a layout takes without our pagination: the browser breaks the whole book into columns. */
function columnsTime(text: string): number {
  const startedAt = performance.now();
  const book = document.createElement("div");
  book.className = "reader-content";
  // An element with hidden visibility is still laid out, which `display: none` would prevent.
  book.style.cssText = "position: absolute; visibility: hidden; width: 620px; height: 600px; columns: 620px";
  for (const paragraph of text.split("\n\n"))
    book.append(Object.assign(document.createElement("p"), { textContent: paragraph }));
  document.querySelector(".el-page")?.append(book);
  // Reading `scrollWidth` forces the layout at once; without it the clock would stop before the
  // browser had done the work.
  const pages = book.scrollWidth / 620;
  book.remove();
  // Guards against a figure without meaning: if `.el-page` is missing, the element is never
  // attached, its width is 0 and this throws.
  if (pages < 100) throw new Error(`${pages} columns`);
  return performance.now() - startedAt;
}
