/*
 * Lets two readers follow each other in one window and checks that nothing of the first one's
 * books is shown, sent or logged for the second, while half-written notes wait for their own
 * reader. Answers are held back with `answerNext`, so that a sign-out or a change of reader falls
 * in the middle of something. Two of the tests plant an observer in the page that collects every
 * sight of the forbidden words in `seen`. That list lives in the page's memory, so the page
 * mustn't be loaded anew between planting and reading it.
 */
import { expect, test } from "vitest";
import type { Note } from "#core/data/backend/records/notes.ts";
import { signIn, signOut } from "./app/account.ts";
import { askBook, connectModels, openChat } from "./app/models.ts";
import { goToPage, openBook, pageCount, shownText } from "./app/reader.ts";
import { openFromShelf, shownTitles, waitForShelf } from "./app/shelf.ts";
import { generateAudiobook, installVoice } from "./app/speech.ts";
import { confirmUpload, pickFile, upload } from "./app/upload.ts";
import { startModelServer } from "./model-server/startModelServer.ts";
import { ANNA, addCloudBook, BEN, BOOKS_PATH, register, send, startWithBackend } from "./startWithBackend.ts";
import { startWithBooks } from "./startWithBooks.ts";
import { story } from "./story.ts";
import { startVoiceServer } from "./voice-server/startVoiceServer.ts";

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
  // Taken right after the book is opened, this is the place of its entry in the history. If it is
  // 3 and the history has grown to 6, `history.go(-3)` leads back to the book.
  const booksEntry = await page.evaluate(() => history.length);
  await program.goTo("/");
  await waitForShelf(program);
  await signOut(program);
  await signIn(program, BEN);

  // Until the backend refuses, the program has to hide the book by itself.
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
  // At the newest entry there is nothing to go forward to, so this holds only once the way back
  // has been taken.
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
  // Read anew at each call, since every sign-in brings another token; `notes` thus asks for
  // whoever is signed in at that moment.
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

  // While the sign-out is unanswered, the book is hidden already.
  backend.control!.answerNext({ path: "*", delayMs: 60_000, times: 50 });
  await signOut(program);
  // Both are read at once, without polling, while the backend still holds its answers back for a
  // minute: neither the reader nor the token may wait for them.
  expect([await program.page.getByTestId("reader").count(), await token()]).toEqual([0, ""]);
  await backend.control!.reset();
  // Another account comes and goes before the writer returns, so the draft has to outlast more
  // than one sign-out.
  await signIn(program, BEN);
  await signOut(program);
  await signIn(program, ANNA);
  await expect.poll(notes).toEqual(["eins"]);

  // Opens the note through its marked words and types without saving. As `notes` has one entry
  // after each change, the note is altered in place and not added again.
  const change = async (text: string) => {
    await openBook(program, bookId);
    await pageCount(program);
    await program.page.locator('[data-kind="noted"]').first().click();
    await write(text);
  };
  await change("zwei");
  // This ends the session behind the program's back: the window still holds the token and learns
  // of it only from a refused request.
  await send("POST", backend, "/api/v1/auth/logout", undefined, await token());
  // The next request is refused, at the latest the one that stores the place of the turned page.
  const isOut = () =>
    program.page.evaluate(() => {
      // Each poll turns a page to cause a request. Once the login form is there the button may be
      // gone, hence the `?.`.
      document.querySelector<HTMLElement>('[data-instance="next-page-btn"]')?.click();
      return document.querySelector('[data-testid="login-form"]') !== null;
    });
  await expect.poll(isOut).toBe(true);
  await signIn(program, ANNA);
  await openBook(program, bookId);
  await expect.poll(notes).toEqual(["zwei"]);

  // The polls above have turned pages, so the marked words needn't be on the page that opens.
  await goToPage(program, 1);
  await change("drei");
  await program.restart();
  await openBook(program, bookId);
  await expect.poll(notes).toEqual(["drei"]);
  await backend.close();
});

test("whatever was under way when a reader left, the next one sees nothing of it, nor is it sent or logged in their name", async () => {
  // One word stands in the title, the text, the question, the answer, the search address and the
  // file name, so a single search finds a trace of any of them.
  const SECRET = "Zimtgeheim";
  const models = await startModelServer();
  const { env } = await startVoiceServer();
  const { program, backend, addLocalBook } = await startWithBooks(env);
  const { page } = program;
  const { userId } = await register(backend, BEN);
  await installVoice(program, "de_DE-anna-medium");
  const bookId = addLocalBook(SECRET, `Das ${SECRET} liegt im Wald. ${story("Ida", 1500)}`, {}, "de");
  // 500 pieces with pauses of 50 ms take about 25 seconds, so the answer is still coming in when
  // the reader leaves.
  models.answer(/./, { text: Array(500).fill(`${SECRET} `), pauseMs: 50 });
  await openBook(program, bookId);
  await connectModels(program, models);
  await pageCount(program);
  await generateAudiobook(program);
  await openChat(program);
  await askBook(program, `Wo ist das ${SECRET}?`);
  await page.getByTestId("chat-message").filter({ hasText: SECRET }).first().waitFor();
  await program.goTo(`/?tab=notes&q=${SECRET}`);
  await page.waitForFunction(() => history.state.reader);
  await program.goTo("/");
  backend.control!.answerNext({ method: "POST", path: BOOKS_PATH, delayMs: 60_000 });
  await pickFile(program, `${SECRET}.txt`, `Das ${SECRET} ist weit.`);
  await confirmUpload(program, "cloud");

  // The dialog lies over the menu, which a key reaches all the same.
  await page.evaluate(() => document.querySelector<HTMLElement>('[data-testid="user-menu-btn"]')?.click());
  // A dispatched event reaches the button without Playwright's check that nothing covers it.
  await page.getByTestId("user-menu-signout").dispatchEvent("click");
  await page.getByTestId("login-form").waitFor();
  // Planted once the login form is there, since until then the word may rightly be on the page.
  // The values of fields are gathered separately because `textContent` doesn't contain them.
  await page.evaluate((secret) => {
    const seen: string[] = [];
    Object.assign(globalThis, { seen });
    new MutationObserver(() => {
      const fields = Array.from(document.querySelectorAll("input"), ({ value }) => value);
      if ([document.body.textContent, document.title, ...fields].some((text) => text.includes(secret))) {
        seen.push(location.href);
      }
    }).observe(document, { childList: true, subtree: true, characterData: true, attributes: true });
  }, SECRET);
  // Marks the end of the log before the next reader signs in, so that only lines written from then
  // on are searched.
  const logged = program.log().length;
  await signIn(program, BEN);
  // Each address is paired with an element to wait for, so that the observer has seen the page
  // loaded before the next one replaces it.
  for (const [path, loaded] of [
    ["/voices", ".vs-card"],
    ["/vocabulary", ".vocab-empty"],
    ["/settings", '[data-testid="settings-page"]'],
    ["/?tab=notes", '[data-instance="notes-body"] [data-testid="empty-state"]'],
    ["/", '[data-testid="empty-shelf"]'],
  ] as const) {
    await program.goTo(path);
    await page.locator(loaded).first().waitFor();
  }
  await page.evaluate(async () => {
    // Goes back through the whole history of both readers. `finished` rejects when another
    // navigation cuts in, which is swallowed so that the loop goes on.
    while (navigation.canGoBack) await navigation.back().finished?.catch(() => {});
  });
  await waitForShelf(program);
  await upload(program, "bens.txt", "Ben has a book of his own.");
  await expect.poll(() => shownTitles(program)).toEqual(["bens"]);
  expect(await page.evaluate(() => (globalThis as unknown as { seen: string[] }).seen)).toEqual([]);
  const lines = program.log().slice(logged).split("\n");
  // The window notes each address that the back button passes.
  expect(lines.filter((line) => line.includes(SECRET) && !line.includes("page navigation"))).toEqual([]);
  // Requests are picked by the account they were made for and searched as a whole, whatever their
  // path or method.
  const bens = backend.control!.requests.filter(({ accountId }) => accountId === userId);
  expect(JSON.stringify(bens)).not.toContain(SECRET);
  await models.close();
  await backend.close();
});
