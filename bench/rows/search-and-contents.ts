/*
 * Measures search in a long book, and the panels of contents and notes in a book with many
 * chapters. For the search, `longestTaskWhileIndexing` opens the field and waits for the index;
 * the worker's memory is read and `searchTimes` types into the same field, so these steps can't
 * change places. The second book serves both panels, with its notes written straight into the
 * database before a restart. Functions given to `page.evaluate` click in the page and poll for the
 * result.
 */
import { join } from "node:path";
import Database from "better-sqlite3";
import type { Page } from "playwright-core";
import { pageCount } from "#e2e/app/reader.ts";
import { openFromShelf, waitForShelf } from "#e2e/app/shelf.ts";
import { upload } from "#e2e/app/upload.ts";
import { startWithBooks } from "#e2e/startWithBooks.ts";
import { WRITINGS, writeBook } from "../books/writeBook.ts";
import { median, type Row } from "../Row.ts";

const CHARACTERS = 1_000_000;
/**
 * This number and the one of the notes also stand in the names of the rows.
 */
const CHAPTERS = 1000;
const NOTES = 500;
const RUNS = 5;

/** How fast search and contents are, beside the page of a long book. */
export async function rows(): Promise<Row[]> {
  const { program, backend } = await startWithBooks();
  const { page } = program;
  await page.setViewportSize({ width: 1280, height: 800 });
  await waitForShelf(program);

  await upload(program, "long.epub", writeBook("Long", WRITINGS.english, CHARACTERS));
  // The phrase to search for is cut from the text as the program stored it, not from the file that
  // was uploaded.
  const [book] = program.database().prepare("SELECT content FROM hybrid_books").all() as { content: string }[];
  const text = book?.content ?? "";
  await openFromShelf(program, "Long");
  await pageCount(program);
  const longestTask = await page.evaluate(longestTaskWhileIndexing);
  const memory = await memoryOfWorker(page, "searchIndexWorker");

  // Skips the full stop and the space, so the phrase begins with the first sentence after the
  // middle of the book.
  const middle = text.indexOf(". ", text.length / 2) + 2;
  // Ends at the first space that is at least 20 characters on, so the last word is whole.
  const phrase = text.slice(middle, text.indexOf(" ", middle + 20));
  const searches = await page.evaluate(searchTimes, phrase);
  const scans = await page.evaluate(scanTimes, [text, phrase] as const);

  await program.goTo("/");
  await waitForShelf(program);
  const rain = "It was raining again, and the old man who lived by the sea was waiting for his daughter. ".repeat(4);
  const chapters = Array.from({ length: CHAPTERS }, (_, at) => `Chapter ${at + 1}\n\n${rain}`);
  await upload(program, "chapters.txt", chapters.join("\n\n"));
  await openFromShelf(program, "chapters");
  await pageCount(program);
  const tocTimes: number[] = [];
  for (let run = 0; run < RUNS; run += 1)
    tocTimes.push(await page.evaluate(panelTime, ["toc-btn", "toc-entry"] as const));

  // The last part of the reader's route is the book's id, which the notes need to belong to this
  // book.
  const bookId = decodeURIComponent(new URL(page.url()).pathname.split("/").at(-1) ?? "");
  writeNotes(program.profile, bookId);
  await program.restart();
  await waitForShelf(program);
  await openFromShelf(program, "chapters");
  await pageCount(program);
  const notesTimes: number[] = [];
  for (let run = 0; run < RUNS; run += 1) {
    // Asks `program` for its page again after the restart, and doesn't use the `page` read at the
    // top.
    notesTimes.push(await program.page.evaluate(panelTime, ["notes-btn", "notes-list-item"] as const));
  }

  await program.stop();
  await backend.close();
  return [
    {
      name: "search in 1,000,000 characters: first hits after a key",
      value: median(searches),
      unit: "ms",
      aim: 20,
      besides: `a plain scan of the text ${median(scans).toFixed(1)} ms; slowest key ${Math.round(Math.max(...searches))} ms`,
    },
    { name: "  longest wait of the window while the index is built", value: longestTask, unit: "ms", aim: 50 },
    { name: "  memory of the index", value: memory, unit: "MB", aim: 60 },
    { name: "contents of 1,000 chapters: open", value: median(tocTimes), unit: "ms", aim: 50 },
    { name: "panel with 500 notes: open", value: median(notesTimes), unit: "ms", aim: 50 },
  ];
}

function writeNotes(profile: string, bookId: string): void {
  const database = new Database(join(profile, "corvane.db"));
  const note = database.prepare(
    `INSERT INTO hybrid_notes (id, user_id, book_id, page, highlighted_text, title, note, color, start_offset,
       end_offset, created_at, updated_at) VALUES (?, '', ?, 1, 'It was raining', '', ?, 'yellow', ?, ?, ?, ?)`,
  );
  const now = new Date().toISOString();
  for (let at = 0; at < NOTES; at += 1) {
    // `It was raining` has 14 characters, which gives the end of each range. Note 2 covers 600 to
    // 614, so no two notes overlap.
    note.run(`local_${at}`, bookId, `Note ${at}`, at * 300, at * 300 + 14, now, now);
  }
  database.close();
}

/** What a worker holds, in megabytes. */
async function memoryOfWorker(page: Page, name: string): Promise<number> {
  const session = await page.context().newCDPSession(page);
  // Listens before auto-attach is switched on, since that reports workers which are already
  // running.
  const attached = new Promise<string>((resolve) => {
    session.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
      if (targetInfo.url.includes(name)) resolve(sessionId);
    });
  });
  // Without flattening, the worker has no session object of its own: requests are wrapped as text
  // in `sendMessageToTarget`, and answers come back through an event.
  await session.send("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: false, flatten: false });
  const sessionId = await attached;
  let id = 0;
  const ask = (method: string) =>
    new Promise<{ usedSize: number }>((resolve) => {
      const request = { id: ++id, method };
      // All answers arrive through the same event, so each request waits for the one with its own
      // id.
      session.on("Target.receivedMessageFromTarget", ({ message }) => {
        const answer = JSON.parse(message);
        if (answer.id === request.id) resolve(answer.result);
      });
      void session.send("Target.sendMessageToTarget", { sessionId, message: JSON.stringify(request) });
    });
  // Collects garbage first, so that the heap's size tells what the worker still holds and not what
  // it has dropped.
  await ask("HeapProfiler.collectGarbage");
  const { usedSize } = await ask("Runtime.getHeapUsage");
  await session.detach();
  // From bytes to megabytes: 62,914,560 become 60.
  return usedSize / 1024 / 1024;
}

// The functions below run in the page, so each has all it needs in itself.

async function longestTaskWhileIndexing(): Promise<number> {
  document.querySelector<HTMLElement>('[data-instance="search-btn"]')?.click();
  // The count is empty once the index is ready. A missing element gives undefined, which still
  // counts as indexing.
  const isIndexing = () => document.querySelector('[data-testid="search-match-count"]')?.textContent !== "";
  let longest = 0;
  // The index is stored after it can be searched.
  for (let readyAt = Number.POSITIVE_INFINITY; performance.now() < readyAt + 2000; ) {
    const before = performance.now();
    await new Promise((resolve) => setTimeout(resolve));
    longest = Math.max(longest, performance.now() - before);
    if (readyAt === Number.POSITIVE_INFINITY && !isIndexing()) readyAt = performance.now();
  }
  return longest;
}

/** Types a text letter by letter. */
async function searchTimes(text: string): Promise<number[]> {
  const input = document.querySelector<HTMLInputElement>('[data-testid="search-input"]');
  // The prototype's setter goes past a setter that a framework may have put on the element itself.
  // React, for one, ignores an input event if its own setter has already noted the value.
  const setValue = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")?.set;
  const { port1, port2 } = new MessageChannel();
  // A message comes without the minimum delay that browsers give to nested timers, which would
  // blur times of a few milliseconds.
  const nextTask = () =>
    new Promise((resolve) => {
      port1.onmessage = resolve;
      port2.postMessage(null);
    });
  const times: number[] = [];
  for (let length = 1; length <= text.length; length += 1) {
    const startedAt = performance.now();
    setValue?.call(input, text.slice(0, length));
    input?.dispatchEvent(new Event("input", { bubbles: true }));
    do await nextTask();
    while (!document.querySelector('[data-testid="search-result-item"]'));
    times.push(performance.now() - startedAt);
    // A rest between two keys, outside the measured time.
    await new Promise((resolve) => setTimeout(resolve, 100));
  }
  return times;
}

/**
 * The yardstick for `searchTimes`: one pass over the whole text for each beginning of the phrase,
 * from its first letter to its full length.
 */
function scanTimes([text, phrase]: readonly [string, string]): number[] {
  return Array.from(phrase, (_, length) => {
    const startedAt = performance.now();
    const found = text.toLowerCase().split(phrase.slice(0, length + 1).toLowerCase());
    // A split by a phrase gives at least one part, so the time is what comes back; the check makes
    // use of the result.
    return found.length > 0 ? performance.now() - startedAt : Number.NaN;
  });
}

/** From the click in the menu until the frame that shows the panel's first row is finished. */
async function panelTime([menuRow, firstRow]: readonly [string, string]): Promise<number> {
  const click = (selector: string) => document.querySelector<HTMLElement>(selector)?.click();
  click('[data-instance="reader-menu-btn"]');
  // Gives the menu time to open before the clock starts.
  await new Promise((resolve) => setTimeout(resolve, 300));
  const startedAt = performance.now();
  click(`[data-testid="${menuRow}"]`);
  while (!document.querySelector(`[data-testid="${firstRow}"]`)) await new Promise(requestAnimationFrame);
  // The loop goes on in a frame's callback, before that frame is painted; the timer's task comes
  // after it.
  await new Promise((resolve) => setTimeout(resolve));
  const time = performance.now() - startedAt;
  // Leaves the panel closed, so that the next run can open it again.
  click(".el-side-head [aria-label=Close]");
  await new Promise((resolve) => setTimeout(resolve, 300));
  return time;
}
