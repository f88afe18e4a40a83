/*
 * Measures how soon a known word shows its card, and what 3,000 marked words add to a turn of the
 * page. Two books with the same text are opened in one program and only one of them gets marks, so
 * the difference between their median turns is the cost of the marks. The marks are written
 * straight into the database file before either book is opened. The model server gives a fixed
 * answer, so no real model has a part in the times.
 */
import { join } from "node:path";
import Database from "better-sqlite3";
import { connectModels } from "../../e2e/app/models.ts";
import { openBook, pageCount } from "../../e2e/app/reader.ts";
import type { Program } from "../../e2e/driver.ts";
import { startModelServer } from "../../e2e/model-server/startModelServer.ts";
import { startWithBooks } from "../../e2e/startWithBooks.ts";
import { median, type Row } from "../Row.ts";
import { turnPages } from "../turnPages.ts";

const MARKED_WORDS = 3000;

/** A word like "bfk" of its own for each number. */
const rareWord = (number: number) => number.toString().replace(/\d/g, (digit) => "bcdfgklmnp".charAt(Number(digit)));
/** One word of every second sentence is marked, some five on a page. */
const TEXT = Array.from({ length: 2 * MARKED_WORDS }, (_, number) => {
  // Every eighth sentence ends a paragraph: numbers 7, 15, 23 and so on.
  const end = number % 8 === 7 ? "\n\n" : " ";
  return `Ida went on to look for the small white ${rareWord(number)} behind all those old houses, and never found it.${end}`;
}).join("");

/** Words that are tapped, and words that were marked. */
export async function rows(): Promise<Row[]> {
  const server = await startModelServer();
  const { program, addLocalBook, backend } = await startWithBooks();
  const { page } = program;
  // A fixed size keeps the amount of text on a page alike from run to run, and the points that
  // `tapTimes` clicks lie within it.
  await page.setViewportSize({ width: 1280, height: 800 });
  await connectModels(program, server);
  server.answer("Word:", '{"pos": "adverb", "meaning": "further"}');

  const plain = addLocalBook("plain", TEXT);
  const marked = addLocalBook("marked", TEXT);
  addMarkedWords(program, marked);
  const open = async (id: string) => {
    await openBook(program, id);
    await pageCount(program);
    // Leaves time for work that goes on after the opening, which would otherwise slow the first
    // measured taps or turns.
    await page.waitForTimeout(2000);
  };
  await open(plain);
  const taps = await page.evaluate(tapTimes);
  const turns: Record<string, number[]> = { [plain]: [], [marked]: [] };
  // The two books take turns, so that whatever else the computer does slows both.
  for (const id of [plain, marked, plain, marked]) {
    await open(id);
    // Each book is opened twice for 60 turns, so its median is taken over 120.
    turns[id]?.push(...(await turnPages(page, 60)));
  }
  await program.stop();
  await server.close();
  await backend.close();

  // The second row is a difference: 14.2 ms with marks and 13.5 ms without give 0.7 ms. Noise can
  // make it slightly negative.
  const without = median(turns[plain] ?? []);
  return [
    { name: "a word that was looked up before, from the tap to its card", value: median(taps), unit: "ms", aim: 50 },
    {
      name: `${MARKED_WORDS.toLocaleString("en")} marked words: what they add to a turn of the page`,
      value: median(turns[marked] ?? []) - without,
      unit: "ms",
      aim: 1,
      besides: `the turn without them ${without.toFixed(1)} ms`,
    },
  ];
}

function addMarkedWords(program: Program, bookId: string): void {
  const database = new Database(join(program.profile, "corvane.db"));
  const insert = database.prepare(
    `INSERT INTO hybrid_vocabulary (id, user_id, book_id, word, language, page, raw_start, meaning, created_at, forms)
     VALUES (?, '', ?, ?, 'en', 1, 0, 'm', ?, ?)`,
  );
  database.transaction(() => {
    for (let number = 0; number < MARKED_WORDS; number += 1) {
      // Doubling picks the words of the even sentences, and those of the odd ones stay unmarked.
      // Number 12 takes the word of sentence 24, which is "dg".
      const word = rareWord(2 * number);
      const forms = [word, `${word}s`, `${word}ed`, `${word}ing`, `${word}er`];
      insert.run(`local_${number}`, bookId, word, new Date().toISOString(), JSON.stringify(forms));
    }
  })();
  database.close();
}

// The functions below run in the page, so each has all it needs in itself.

async function tapTimes(): Promise<number[]> {
  const times: number[] = [];
  const word = document.querySelector<HTMLElement>('.reader-content [data-word="went"]');
  const isShown = () => document.querySelector('[data-testid="word-popover"]') !== null;
  for (let tap = 0; tap < 21; tap += 1) {
    const startedAt = performance.now();
    // The same element is tapped each time, one pixel lower than before, from 200 down to 220.
    word?.dispatchEvent(new MouseEvent("click", { bubbles: true, clientX: 500, clientY: 200 + tap }));
    while (!isShown()) await new Promise((resolve) => setTimeout(resolve));
    times.push(performance.now() - startedAt);
    document.querySelector<HTMLElement>('[data-testid="word-popover-close"]')?.click();
    // The card has to be gone before the next tap, or `isShown` would be true at once and the tap
    // would seem to take no time.
    while (isShown()) await new Promise((resolve) => setTimeout(resolve));
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
  // The first look-up isn't counted, as it asks the model.
  return times.slice(1);
}
