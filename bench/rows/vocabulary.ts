/*
 * Fills the vocabulary table with 10,000 words of one book, then measures how long the page takes
 * to list them and to turn a review card. The words go straight into the database file over a
 * separate connection, which is closed before any measuring. `listTime` and `cardTurnTimes` are
 * sent into the page, where they click, look for the result in the DOM again and again, and return
 * plain numbers.
 */
import { join } from "node:path";
import Database from "better-sqlite3";
import { startWithBooks } from "../../e2e/startWithBooks.ts";
import { median, type Row } from "../Row.ts";
import { UnwatchedPage } from "../UnwatchedPage.ts";

const WORDS = 10_000;

/** The list of all marked words, and their review. */
export async function rows(): Promise<Row[]> {
  const { program, addLocalBook, backend } = await startWithBooks();
  const bookId = addLocalBook("Wörter", "Es war einmal ein Haus am Deich.", {}, "de");
  const database = new Database(join(program.profile, "corvane.db"));
  const insert = database.prepare(
    `INSERT INTO hybrid_vocabulary (id, user_id, book_id, word, language, page, raw_start, meaning, pos_category,
       noun_info, context, created_at, forms)
     VALUES (?, '', ?, ?, 'de', 1, 0, 'house, building', 'noun', '{"gender": "das"}', 'Es war einmal ein Haus.', ?, ?)`,
  );
  // One transaction spares a commit for each of the 10,000 inserts. `transaction` only wraps the
  // function; the call at the end runs it.
  database.transaction(() => {
    for (let number = 0; number < WORDS; number += 1) {
      const word = `Haus${number}`;
      // The forms are stored as JSON text, for number 7 as ["Haus7","Haus7es"].
      insert.run(`local_${number}`, bookId, word, new Date().toISOString(), JSON.stringify([word, `${word}es`]));
    }
  })();
  database.close();

  const listed: number[] = [];
  for (let run = 0; run < 3; run += 1)
    listed.push(await UnwatchedPage.during(program, (page) => page.evaluate(listTime)));
  const turned = await UnwatchedPage.during(program, (page) => page.evaluate(cardTurnTimes));
  await program.stop();
  await backend.close();
  return [
    { name: "10,000 marked words, from the press to their list", value: median(listed), unit: "ms", aim: 100 },
    { name: "a review card, from the press to its other side", value: median(turned), unit: "ms", aim: 16 },
  ];
}

// The functions below run in the page, so each has all it needs in itself.

/** How long it takes from the press on "By book" to the words, which nobody has asked for since the start. */
async function listTime(): Promise<number> {
  const find = async (testId: string) => {
    for (;;) {
      const element = document.querySelector<HTMLElement>(`[data-testid="${testId}"]`);
      if (element) return element;
      await new Promise((resolve) => setTimeout(resolve));
    }
  };
  (await find("home-tab-vocab")).click();
  await find("book-card-vocab");
  // Gives the work that follows the start time to settle, so that it doesn't fall into the
  // measured span.
  await new Promise((resolve) => setTimeout(resolve, 2000));
  const button = await find("vocab-view");
  const startedAt = performance.now();
  button.click();
  // Asking for the rectangle forces the browser to lay the list out, so the time covers layout and
  // not just the adding of elements.
  (await find("vocab-item")).getBoundingClientRect();
  return performance.now() - startedAt;
}

async function cardTurnTimes(): Promise<number[]> {
  const card = () => document.querySelector<HTMLElement>('[data-testid="flashcard"]');
  history.pushState({}, "", "/review");
  // `pushState` changes the address without firing `popstate`, so the event is sent by hand to
  // tell the page's listeners of the new route.
  dispatchEvent(new PopStateEvent("popstate"));
  while (!card()) await new Promise((resolve) => setTimeout(resolve, 50));
  const times: number[] = [];
  for (let turn = 0; turn < 40; turn += 1) {
    const isBack = () => document.querySelector('[data-testid="flashcard-meaning"]') !== null;
    const wasBack = isBack();
    const startedAt = performance.now();
    card()?.click();
    // Comparing with the side shown before lets the same loop time turns in both directions, as
    // every click flips the card back or forth.
    while (isBack() === wasBack) await new Promise((resolve) => setTimeout(resolve));
    document.body.getBoundingClientRect();
    times.push(performance.now() - startedAt);
    await new Promise((resolve) => setTimeout(resolve, 30));
  }
  return times;
}
