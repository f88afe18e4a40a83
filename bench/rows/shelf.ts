import { join } from "node:path";
import Database from "better-sqlite3";
import { addCloudBook, startWithBackend } from "../../e2e/startWithBackend.ts";
import { median, type Row } from "../Row.ts";

const CLOUD_BOOKS = 400;
const LOCAL_BOOKS = 100;
const LOCAL_TEXT = "Es war einmal ein Haus am Deich. ".repeat(15_000);

/** Home with a large shelf, in the account and on this computer. */
export async function rows(): Promise<Row[]> {
  const { program, backend } = await startWithBackend();
  await program.click("login-guest");
  await program.click("guest-dialog-start");
  await program.page.getByTestId("empty-shelf").waitFor();
  const session = await program.page.evaluate(() => ({
    token: localStorage.getItem("corvane_session_token"),
    userId: JSON.parse(localStorage.getItem("corvane_session_user") ?? "{}").id,
  }));
  for (let number = 0; number < CLOUD_BOOKS; number++) {
    const title = `Ein Buch mit der Nummer ${number}`;
    await addCloudBook(backend, session.token ?? "", { title, text: title, language: "de" });
  }
  addLocalBooks(join(program.profile, "corvane.db"), session.userId);

  // The first time, texts that were never seen are described.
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

function addLocalBooks(path: string, userId: string): void {
  const database = new Database(path);
  const insert = database.prepare(
    `INSERT INTO hybrid_books (id, user_id, title, language, content, created_at, content_hash, status, deleted)
     VALUES (?, ?, ?, 'de', ?, ?, ?, 'ready', 0)`,
  );
  for (let number = 0; number < LOCAL_BOOKS; number++) {
    const id = `local_${number}`;
    insert.run(id, userId, `Hier liegt ${number}`, LOCAL_TEXT + number, new Date().toISOString(), id);
  }
  database.close();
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
