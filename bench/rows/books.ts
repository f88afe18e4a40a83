import { readFileSync } from "node:fs";
import type { Page } from "playwright-core";
import { pickFile } from "../../e2e/app/upload.ts";
import type { Program } from "../../e2e/driver.ts";
import { startWithBooks } from "../../e2e/startWithBooks.ts";
import { WRITINGS, writeBook } from "../books/writeBook.ts";
import type { Row } from "../Row.ts";
import { teachTurning, turnPages } from "../turnPages.ts";

/** From picking a file to the button: the dialog's fields are looked through. */
const PATIENCE_BEFORE_UPLOAD_MS = 1500;
/** A book of this length takes minutes at worst. */
const LONGEST_LAYOUT_MS = 300_000;

const BOOKS = [
  { name: "60,000 characters of English", writing: WRITINGS.english, characters: 60_000, first: 150, all: 350 },
  { name: "1.2 million of English", writing: WRITINGS.english, characters: 1_200_000, first: 200, all: 1500 },
  { name: "a million of Japanese", writing: WRITINGS.japanese, characters: 1_000_000, first: 200, all: 1500 },
  { name: "6.4 million of Devanagari", writing: WRITINGS.devanagari, characters: 6_400_000, first: 600, all: 6000 },
];

/** Books of all lengths, each from its file to the turns of its pages. They take minutes, so each row comes when it is known. */
export async function* rows(): AsyncGenerator<Row> {
  const { program, backend } = await startWithBooks();
  await program.page.setViewportSize({ width: 1280, height: 800 });
  for (const { name, writing, characters, first, all } of BOOKS) {
    const file = writeBook(name, writing, characters);
    // Each book by itself: what others leave behind goes when memory is short.
    await program.restart();
    program.page.setDefaultTimeout(LONGEST_LAYOUT_MS);
    await pickFile(program, "book.epub", file);
    await program.page.waitForTimeout(PATIENCE_BEFORE_UPLOAD_MS);
    await program.click("upload-dest-local");
    const memory = await watchMemory(program.page);
    await teachTurning(program.page);
    const times = await program.page.evaluate(openingTimes, name);
    const turns = await turnsOf(program);
    const peak = memory.stop();
    await program.page.waitForTimeout(PATIENCE_BEFORE_UPLOAD_MS);
    yield* [
      { name: `${name}: from "Upload" to its first page`, value: times.firstPage, unit: "ms", aim: first },
      { name: "  to all its pages", value: times.allPages, unit: "ms", aim: all },
      { name: "  longest wait of the window meanwhile", value: times.longestTask, unit: "ms", aim: 50 },
      { name: "  slowest turn meanwhile", value: Math.max(...times.turns), unit: "ms", aim: 33 },
      { name: "  slowest of 50 turns right afterwards", value: turns.slowest, unit: "ms", aim: 33 },
      { name: "  script, style and layout in a turn", value: turns.work, unit: "ms", aim: 4 },
      { name: "  memory of the page at most", value: peak, unit: "MB", aim: 250 },
      { name: "  memory of the page in the end", value: memory.now(), unit: "MB", aim: 120 },
    ] satisfies Row[];
  }
  await program.stop();
  await backend.close();
}

/** What the page's process has for itself. Only Linux tells. */
async function watchMemory(page: Page) {
  const browser = await page.context().browser()?.newBrowserCDPSession();
  const processes = (await browser?.send("SystemInfo.getProcessInfo"))?.processInfo ?? [];
  const pages = processes.filter(({ type }) => type === "renderer").map(({ id }) => id);
  const sizeOf = (id: number) => Number(/^RssAnon:\s+(\d+)/m.exec(readFileSync(`/proc/${id}/status`, "utf8"))?.[1]);
  // The browser keeps an empty one in reserve.
  const now = () => (process.platform === "linux" ? Math.max(...pages.map(sizeOf)) / 1024 : Number.NaN);
  let peak = now();
  const timer = setInterval(() => {
    peak = Math.max(peak, now());
  }, 20);
  const stop = () => {
    clearInterval(timer);
    return peak;
  };
  return { now, stop };
}

async function turnsOf({ page }: Program): Promise<{ slowest: number; work: number }> {
  const session = await page.context().newCDPSession(page);
  await session.send("Performance.enable");
  const work = async () => {
    const { metrics } = await session.send("Performance.getMetrics");
    const parts = ["ScriptDuration", "RecalcStyleDuration", "LayoutDuration"];
    return metrics.filter(({ name }) => parts.includes(name)).reduce((sum, { value }) => sum + value * 1000, 0);
  };
  const before = await work();
  const times = await turnPages(page, 50);
  const after = await work();
  await session.detach();
  return { slowest: Math.max(...times), work: (after - before) / times.length };
}

// The following run in the page, so each has all it needs in itself.

interface OpeningTimes {
  firstPage: number;
  allPages: number;
  longestTask: number;
  turns: number[];
}

/** From the button of the dialog. The book is opened as soon as it is on the shelf, and its pages are turned meanwhile. */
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
  while (!document.querySelector(".reader-content")?.textContent) await nextFrame();
  times.firstPage = performance.now() - startedAt;

  const watchTasks = async () => {
    while (times.allPages === 0) {
      const before = performance.now();
      await new Promise((resolve) => setTimeout(resolve));
      times.longestTask = Math.max(times.longestTask, performance.now() - before);
    }
  };
  const readOn = async () => {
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
