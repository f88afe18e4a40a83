import { expect, test } from "vitest";
import type { Note } from "#core/data/backend/records/notes.ts";
import { signIn, signOut } from "./app/account.ts";
import { goToPage, openBook, pageCount, shownText } from "./app/reader.ts";
import { openFromShelf, waitForShelf } from "./app/shelf.ts";
import { ANNA, addCloudBook, BEN, BOOKS_PATH, register, send, startWithBackend } from "./startWithBackend.ts";
import { startWithBooks } from "./startWithBooks.ts";
import { story } from "./story.ts";

const ANNAS_WORDS = "Anna alone reads of the lighthouse";

test("whoever signs in next and presses the back button never sees the last reader's book", async () => {
  const { program, backend } = await startWithBackend();
  const { page } = program;
  const { token } = await register(backend, ANNA);
  await register(backend, BEN);
  const id = await addCloudBook(backend, token, {
    title: "Lighthouse",
    text: `${ANNAS_WORDS}. ${"More of it. ".repeat(400)}`,
  });

  await signIn(program, ANNA);
  await openFromShelf(program, "Lighthouse");
  expect(await shownText(program)).toContain(ANNAS_WORDS);
  const booksEntry = await page.evaluate(() => history.length);
  await program.goTo("/");
  await waitForShelf(program);
  await signOut(program);
  await signIn(program, BEN);

  // Until the backend refuses, nothing but the program's own manners hides the book.
  backend.control!.answerNext({ path: BOOKS_PATH, delayMs: 1500, times: 3 });
  await page.evaluate((words) => {
    const seen: string[] = [];
    Object.assign(globalThis, { seen });
    new MutationObserver(() => document.body.textContent.includes(words) && seen.push(location.pathname)).observe(
      document.body,
      { childList: true, subtree: true, characterData: true },
    );
  }, ANNAS_WORDS);
  await page.evaluate((entry) => history.go(entry - history.length), booksEntry);
  await page.waitForFunction(() => navigation.canGoForward);
  await waitForShelf(program);
  await program.goTo(`/read/${id}`);
  await page.getByTestId("reader-error-title").waitFor();
  expect(await page.evaluate(() => (globalThis as unknown as { seen: string[] }).seen)).toEqual([]);
  await backend.close();
});

test("what was half written is there when its reader comes back: after a sign-out on a silent line, an ended session and a closed window", async () => {
  const { program, backend, addCloudBook } = await startWithBooks();
  const bookId = await addCloudBook("Ida", story("Ida", 100));
  await register(backend, BEN);
  const token = () => program.page.evaluate(() => localStorage.getItem("corvane_session_token") ?? "");
  const notes = async () => {
    const answer = await send("GET", backend, `/api/v1/books/${bookId}/notes`, undefined, await token());
    return answer.notes.map(({ note }: Note) => note);
  };
  const write = (text: string) => program.page.getByTestId("note-input-textarea").fill(text);
  await openBook(program, bookId);
  await pageCount(program);
  await program.page
    .getByTestId("clickable-text")
    .nth(2)
    .click({ clickCount: 3, position: { x: 60, y: 10 } });
  await program.click("note-btn");
  await write("eins");

  // Nobody who comes by meanwhile sees the book.
  backend.control!.answerNext({ path: "*", delayMs: 60_000, times: 50 });
  await signOut(program);
  expect([await program.page.getByTestId("reader").count(), await token()]).toEqual([0, ""]);
  await backend.control!.reset();
  await signIn(program, BEN);
  await signOut(program);
  await signIn(program, ANNA);
  await expect.poll(notes).toEqual(["eins"]);

  const change = async (text: string) => {
    await openBook(program, bookId);
    await pageCount(program);
    await program.page.locator('[data-kind="noted"]').first().click();
    await write(text);
  };
  await change("zwei");
  await send("POST", backend, "/api/v1/auth/logout", undefined, await token());
  // The place that is saved meets the refusal.
  await goToPage(program, 2);
  await signIn(program, ANNA);
  await openBook(program, bookId);
  await expect.poll(notes).toEqual(["zwei"]);

  await goToPage(program, 1);
  await change("drei");
  await program.restart();
  await openBook(program, bookId);
  await expect.poll(notes).toEqual(["drei"]);
  await backend.close();
});
