/*
 * Follows words through saving, reviewing, spelling and deleting, with the backend refusing
 * connections for part of the way. Each test starts a program and a backend of its own and closes
 * the backend at the end, because outages, grades and deleted words would otherwise reach the next
 * test. Results are checked where they end up: on the screen, in the exported file, in the local
 * database and in the requests that the backend has recorded.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { confirmByKey } from "./app/confirmByKey.ts";
import { storeModelSettings } from "./app/models.ts";
import { openBook, pageCount } from "./app/reader.ts";
import { waitForShelf } from "./app/shelf.ts";
import { addWords } from "./app/vocabulary.ts";
import { startModelServer } from "./model-server/startModelServer.ts";
import { send } from "./startWithBackend.ts";
import { startWithBooks } from "./startWithBooks.ts";

const TEXT = "Der alte Fischer ging früh zum Wasser. Dort lag sein Boot.";

test("offline, a word is marked, reviewed, spelled and taken along in a spreadsheet", async () => {
  const server = await startModelServer();
  const { program, addLocalBook, backend } = await startWithBooks();
  const { page } = program;
  const customEndpoint = server.openAiEndpoint;
  await storeModelSettings(program, { provider: "local", apiKeys: {}, model: "test-model", customEndpoint });
  // The meaning begins with an equals sign on purpose, to see what the export makes of it. The
  // gender is what gives the noun its article "la" there.
  const boat = { word: "barca", base: "barca", pos: "noun", meaning: "=boat", nounInfo: { gender: "f" } };
  server.answer('Word: "barca"', JSON.stringify(boat));
  const bookId = addLocalBook("Pescador", "El pescador bajó al agua. Allí estaba su barca.", {}, "es");
  // The outage concerns the backend alone. The model server is a separate one and still explains
  // the word.
  await backend.control!.setOutage("refuse");

  await openBook(program, bookId);
  await pageCount(program);
  await page.locator('.reader-content [data-word="barca"]').click();
  await program.click("mark-vocab-btn");
  await page.locator('.reader-content [data-kind="marked"]').waitFor();
  await page.keyboard.press("Escape");
  await page.locator('[data-instance="reader-menu-btn"]').click();
  await program.click("vocabulary-btn");
  await program.click("vocab-export-btn");
  await expect.poll(() => program.downloads()).toEqual(["vocabulary.csv"]);
  const csv = readFileSync(join(program.downloadsFolder, "vocabulary.csv"), "utf8");
  // The file begins with the mark by which spreadsheet programs recognize UTF-8. The apostrophe
  // before "=boat" keeps them from taking the meaning for a formula.
  expect(csv).toBe(`\ufeffWord,Base Form,Meaning,Chapter\n"barca","la barca","'=boat",""`);

  await program.goTo("/review");
  await program.click("review-mode-drill");
  // The answer is typed with its article and in other capitals than the word has, and must still
  // count as right.
  await page.keyboard.type("LA barca");
  await page.keyboard.press("Enter");
  await page.locator('.review-answer-typed[data-correct="true"]').waitFor();
  await program.click("review-grade-know");
  await page.getByTestId("review-complete").waitFor();

  await program.goTo(`/vocabulary/${bookId}`);
  await expect.poll(() => page.locator(".vocab-word-due").textContent()).toBe("Tomorrow");
  await program.click("spell-btn-noun");
  // The first letter is shown and each other letter is a dot: "barca" has 5 letters, so 4 dots
  // follow the b.
  await expect.poll(() => page.locator(".vocab-word-text").textContent()).toBe("b····");
  await server.close();
  await backend.close();
});

test("a grade that is given offline arrives once when the backend is back", async () => {
  const { program, backend, token, addCloudBook } = await startWithBooks();
  const { page } = program;
  const bookId = await addCloudBook("Fischer", TEXT, "de");
  for (const word of ["Boot", "Wasser"]) {
    const entry = { bookId, word, baseForm: null, language: "de", page: 1, meaning: `m ${word}`, forms: [word] };
    await send("POST", backend, "/api/v1/vocabulary", entry, token);
  }
  const counter = () => page.getByTestId("review-progress").textContent();
  await program.goTo("/review");
  await expect.poll(counter).toBe("0/2");

  await backend.control!.setOutage("refuse");
  await page.getByTestId("flashcard").first().click();
  await program.click("review-grade-know");
  await expect.poll(counter).toBe("1/2");
  // The grade has to wait in a table of the local database, so that it isn't lost while the
  // backend can't be reached.
  const waiting = () => program.database().prepare("SELECT count(*) FROM outbox").pluck().get();
  await expect.poll(waiting).toBe(1);
  await page.locator('[data-instance="review-back"]').click();
  await waitForShelf(program);
  await program.goTo("/review");
  // Still offline, the review begins anew with one word instead of two. The grade already counts
  // here, though the backend hasn't heard of it.
  await expect.poll(counter).toBe("0/1");

  await backend.control!.reset();
  // The browser itself never lost its network, only the backend refused, so it wouldn't report a
  // return by itself. The event is sent by hand to start the delivery.
  await page.evaluate(() => dispatchEvent(new Event("online")));
  await expect.poll(waiting).toBe(0);
  const stats = await fetch(`${backend.origin}/api/v1/reviews/stats`, {
    headers: { Authorization: `Bearer ${token}` },
  });
  // Both words are still there, but just one is due: the grade has reached the backend and moved
  // the other one on.
  expect(await stats.json()).toEqual({ total: 2, due: 1, mastered: 0 });
  const grades = backend.control!.requests.filter(({ path }) => path.endsWith("/reviews/grades"));
  expect(grades).toHaveLength(1);
  await backend.close();
});

test("an Enter too many after a right answer, or a held one, deletes no word", async () => {
  const { program, addLocalBook, backend } = await startWithBooks();
  const { page } = program;
  const bookId = addLocalBook("Fischer", TEXT, {}, "de");
  // Both dates are long past, so both words are due on whatever day the test runs.
  addWords(program, bookId, { Boot: "2020-01-01", Wasser: "2020-01-01" });
  await program.goTo(`/vocabulary/${bookId}`);
  await program.click("spell-btn-other");
  await page.getByTestId("spell-input-local_Boot").fill("Boot");
  // The first Enter gives the answer; the other two are the ones too many.
  for (let presses = 0; presses < 3; presses += 1) await page.keyboard.press("Enter");
  await page.getByTestId("vocab-delete-btn").last().focus();
  await confirmByKey(program, "Enter", async () => {
    // Pressing a key down again without letting it go counts as a repeat, as with a key that is
    // held. The button must still be asking for confirmation afterwards.
    for (let repeats = 0; repeats < 3; repeats += 1) await page.keyboard.down("Enter");
    await page.keyboard.up("Enter");
    await page.locator("[data-testid=vocab-delete-btn][data-confirming]").waitFor();
  });
  // One of two words is left. Only the deletion that was confirmed took place; had the surplus
  // presses deleted "Boot", the list would be empty.
  await expect.poll(() => page.locator(".vocab-word-text").allTextContents()).toEqual(["Boot"]);
  await backend.close();
});
