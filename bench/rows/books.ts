import { rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { startWithBooks } from "../../e2e/startWithBooks.ts";
import { WRITINGS, writeBook } from "../books/writeBook.ts";
import { median, type Row } from "../Row.ts";
import { teachTurning, turnPages } from "../turnPages.ts";
import { UnwatchedPage } from "../UnwatchedPage.ts";
import { watchMemory } from "../watchMemory.ts";

/** How long a reader looks through the dialog's fields, from picking a file to pressing the button. */
const PATIENCE_BEFORE_UPLOAD_MS = 1500;

const BOOKS = [
  { name: "63,000 characters of English", writing: WRITINGS.english, characters: 63_000, aims: [80, 150, 150, 80] },
  { name: "1.2 million of English", writing: WRITINGS.english, characters: 1_200_000, aims: [90, 500, 200, 250] },
  { name: "a million of Japanese", writing: WRITINGS.japanese, characters: 1_000_000, aims: [90, 500, 200, 250] },
  {
    name: "6.4 million of Devanagari",
    writing: WRITINGS.devanagari,
    characters: 6_400_000,
    aims: [200, 2500, 900, 3000],
  },
] as const;

/** Books of all lengths, each from its file to the turns of its pages. They take minutes, so each row comes when it is known. */
export async function* rows(): AsyncGenerator<Row> {
  const { program, backend } = await startWithBooks();
  const file = join(tmpdir(), `corvane-bench-${process.pid}.epub`);
  for (const { name, writing, characters, aims } of BOOKS) {
    const [first, all, atOnce, search] = aims;
    writeFileSync(file, writeBook(name, writing, characters));
    // Each book has a program of its own, since what other books leave in memory goes only when that is short.
    const { times, turns, peak, end } = await UnwatchedPage.during(program, (page) => readBook(page, file, name));
    const other = `Another ${name}`;
    writeFileSync(file, writeBook(other, writing, characters));
    const hasty = await UnwatchedPage.during(program, (page) => searchAtOnce(page, file, other));
    const again = await UnwatchedPage.during(program, (page) => searchAgain(page, name));
    yield* [
      { name: `${name}: from "Upload" to its first page`, value: times.firstPage, unit: "ms", aim: first },
      { name: "  to all its pages", value: times.allPages, unit: "ms", aim: all },
      {
        name: "  to its first page, uploaded as soon as it was picked",
        value: hasty.firstPage,
        unit: "ms",
        aim: atOnce,
      },
      { name: "  a word typed at its first page, while it is laid out", value: hasty.hits, unit: "ms", aim: search },
      { name: "  a word typed as soon as it is opened again", value: again, unit: "ms", aim: search },
      { name: "  longest wait of the window meanwhile", value: times.longestTask, unit: "ms", aim: 50 },
      { name: "  slowest turn meanwhile", value: Math.max(...times.turns), unit: "ms", aim: 33 },
      { name: "  a turn right afterwards", value: turns.usual, unit: "ms", aim: 18.5 },
      { name: "  slowest of 50 turns right afterwards", value: turns.slowest, unit: "ms", aim: 33 },
      { name: "  script, style and layout in a turn", value: turns.work, unit: "ms", aim: 4 },
      { name: "  memory of the page at most", value: peak, unit: "MB", aim: 250 },
      { name: "  memory of the page in the end", value: end, unit: "MB", aim: 120 },
    ] satisfies Row[];
  }
  rmSync(file);
  await program.stop();
  await backend.close();
}

async function openUpload(page: UnwatchedPage): Promise<void> {
  const size = { width: 1280, height: 800, deviceScaleFactor: 1, mobile: false };
  await page.send("Emulation.setDeviceMetricsOverride", size);
  await page.click("home-upload-btn");
  await page.click("upload-dest-local");
  await sleep(PATIENCE_BEFORE_UPLOAD_MS);
}

async function readBook(page: UnwatchedPage, file: string, title: string) {
  await openUpload(page);
  await page.pickFile("upload-file-input", file);
  await sleep(PATIENCE_BEFORE_UPLOAD_MS);
  const memory = await watchMemory(page);
  await teachTurning(page);
  const times = await page.evaluate(openingTimes, title);
  const turns = await turnsOf(page);
  await sleep(PATIENCE_BEFORE_UPLOAD_MS);
  return { times, turns, peak: memory.stop(), end: memory.now() };
}

async function searchAtOnce(page: UnwatchedPage, file: string, title: string) {
  await openUpload(page);
  await page.evaluate(`globalThis.searchFirstWord = ${searchFirstWord}`);
  await page.evaluate(openAsSoonAsPicked, title);
  await page.pickFile("upload-file-input", file);
  return page.evaluate<[], HastyTimes>("hastyTimes");
}

async function searchAgain(page: UnwatchedPage, title: string): Promise<number> {
  await sleep(PATIENCE_BEFORE_UPLOAD_MS);
  await page.evaluate(`globalThis.searchFirstWord = ${searchFirstWord}`);
  return page.evaluate(openAndSearch, title);
}

async function turnsOf(page: UnwatchedPage): Promise<{ usual: number; slowest: number; work: number }> {
  // Counts the time that the thread works, and not the time that it waits for other processes.
  await page.send("Performance.enable", { timeDomain: "threadTicks" });
  const work = async () => {
    const { metrics } = await page.send("Performance.getMetrics");
    const parts = ["ScriptDuration", "RecalcStyleDuration", "LayoutDuration"];
    return metrics.filter(({ name }) => parts.includes(name)).reduce((sum, { value }) => sum + value * 1000, 0);
  };
  const before = await work();
  const times = await turnPages(page, 50);
  return { usual: median(times), slowest: Math.max(...times), work: ((await work()) - before) / times.length };
}

// The functions below run in the page, so each has all it needs in itself.

interface OpeningTimes {
  firstPage: number;
  allPages: number;
  longestTask: number;
  turns: number[];
}

/**
 * Measures from the press on the dialog's button. The book is opened as soon as it is on the shelf, and its pages are
 * turned meanwhile.
 */
async function openingTimes(title: string): Promise<OpeningTimes> {
  const times: OpeningTimes = { firstPage: 0, allPages: 0, longestTask: 0, turns: [0] };
  const startedAt = performance.now();
  const nextFrame = () => new Promise(requestAnimationFrame);
  const indicator = () => document.querySelector('[data-testid="page-indicator"]')?.textContent ?? "";
  const hasAllPages = () => /\/ \d/.test(indicator());
  document.querySelector<HTMLElement>('[data-testid="dialog-cta"]')?.click();
  const card = () =>
    Array.from(document.querySelectorAll("[data-book-id]")).find((it) => it.textContent?.includes(title));
  while (document.querySelector('[data-testid="upload-modal"]') || !card()) await nextFrame();
  (card()?.querySelector("a") ?? (card() as HTMLElement)).click();
  // The first task after a frame's own: what the frame shows is seen by then.
  const afterFrame = () => scheduler.postTask(() => {}, { priority: "user-blocking" });
  await afterFrame();
  while (!document.querySelector(".reader-content")?.textContent) await nextFrame().then(afterFrame);
  times.firstPage = performance.now() - startedAt;

  const watchTasks = async () => {
    while (times.allPages === 0) {
      const before = performance.now();
      await new Promise((resolve) => setTimeout(resolve));
      times.longestTask = Math.max(times.longestTask, performance.now() - before);
    }
  };
  const readOn = async () => {
    // Nobody turns a page before it is seen.
    await nextFrame();
    await new Promise((resolve) => setTimeout(resolve));
    while (!hasAllPages()) {
      const time = await turnPage("ArrowRight");
      if (!hasAllPages()) times.turns.push(time);
      await new Promise((resolve) => setTimeout(resolve, 100));
    }
  };
  void watchTasks();
  void readOn();
  while (!hasAllPages()) await nextFrame();
  times.allPages = performance.now() - startedAt;
  return times;
}

interface HastyTimes {
  firstPage: number;
  hits: number;
}

declare global {
  var hastyTimes: Promise<HastyTimes>;
  /** Exists only in a page that was given it. */
  function searchFirstWord(): Promise<number>;
}

/** Types the first word of the page that is shown, and tells how long it takes until there are hits. */
async function searchFirstWord(): Promise<number> {
  const nextFrame = () => new Promise(requestAnimationFrame);
  const find = (selector: string) => document.querySelector<HTMLElement>(selector);
  const word = find(".reader-content [data-word], .reader-content p")?.textContent?.trim().split(" ")[0] ?? "";
  find('[data-instance="search-btn"]')?.click();
  while (!find('[data-testid="search-input"]')) await nextFrame();
  const input = find('[data-testid="search-input"]');
  const typedAt = performance.now();
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")?.set?.call(input, word.slice(0, 8));
  input?.dispatchEvent(new Event("input", { bubbles: true }));
  while (!find('[data-testid="search-result-item"]')) await nextFrame();
  return performance.now() - typedAt;
}

async function openAndSearch(title: string): Promise<number> {
  const nextFrame = () => new Promise(requestAnimationFrame);
  const cards = () => Array.from(document.querySelectorAll<HTMLElement>("[data-book-id]"));
  // Another book has the same title with a word before it.
  const card = () => cards().find((it) => it.textContent?.includes(title) && !it.textContent.includes("Another"));
  while (!card()) await nextFrame();
  (card()?.querySelector("a") ?? card())?.click();
  while (!document.querySelector(".reader-content")?.textContent) await nextFrame();
  return searchFirstWord();
}

/** Presses the button the moment there is a file, opens the book and searches for a word of its first page. */
function openAsSoonAsPicked(title: string): void {
  const nextFrame = () => new Promise(requestAnimationFrame);
  const find = (selector: string) => document.querySelector<HTMLElement>(selector);
  const run = async () => {
    const button = () => find('[data-testid="dialog-cta"]:not(:disabled)');
    while (!button()) await new Promise((resolve) => setTimeout(resolve));
    const pressedAt = performance.now();
    button()?.click();
    const card = () =>
      Array.from(document.querySelectorAll("[data-book-id]")).find((it) => it.textContent?.includes(title));
    while (find('[data-testid="upload-modal"]') || !card()) await nextFrame();
    (card()?.querySelector("a") ?? (card() as HTMLElement)).click();
    const afterFrame = () => scheduler.postTask(() => {}, { priority: "user-blocking" });
    await afterFrame();
    while (!find(".reader-content")?.textContent) await nextFrame().then(afterFrame);
    const shownAt = performance.now();
    return { firstPage: shownAt - pressedAt, hits: await searchFirstWord() };
  };
  globalThis.hastyTimes = run();
}
