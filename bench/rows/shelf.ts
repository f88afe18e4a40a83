import { startWithBooks } from "../../e2e/startWithBooks.ts";
import { median, type Row } from "../Row.ts";

const CLOUD_BOOKS = 400;
const LOCAL_BOOKS = 100;
const LOCAL_TEXT = "Es war einmal ein Haus am Deich. ".repeat(15_000);

/** Home with a large shelf, in the account and on this computer. */
export async function rows(): Promise<Row[]> {
  const { program, backend, addCloudBook, addLocalBook } = await startWithBooks();
  for (let number = 0; number < CLOUD_BOOKS; number++) {
    const title = `Ein Buch mit der Nummer ${number}`;
    await addCloudBook(title, title, "de");
  }
  for (let number = 0; number < LOCAL_BOOKS; number++) {
    addLocalBook(`Hier liegt ${number}`, LOCAL_TEXT + number, {}, "de");
  }

  // The first run isn't counted: it describes texts that were never seen before.
  await program.page.evaluate(drawnAfterMs);
  await program.page.waitForTimeout(3000);
  const drawn: number[] = [];
  for (let run = 0; run < 7; run++) drawn.push(await program.page.evaluate(drawnAfterMs));
  await program.stop();
  await backend.close();
  return [
    { name: "the shelf with 500 books, from its route to its cards", value: median(drawn), unit: "ms", aim: 200 },
  ];
}

/** Leaves Home, comes back and waits for the frame with the cards. */
async function drawnAfterMs(): Promise<number> {
  const goTo = (path: string) => {
    history.pushState({}, "", path);
    dispatchEvent(new PopStateEvent("popstate"));
  };
  const frame = () => new Promise<number>((resolve) => requestAnimationFrame(resolve));
  const isShown = (selector: string) => document.querySelector(selector) !== null;
  goTo("/forgot-password");
  while (isShown("[data-testid=book-shelf]")) await frame();
  await frame();
  const startedAt = performance.now();
  goTo("/");
  while (!isShown("[data-book-id]")) await frame();
  await frame();
  return performance.now() - startedAt;
}
