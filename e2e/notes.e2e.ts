/*
 * Makes, shares and deletes notes and corrects paragraphs in the running program, and compares
 * what the page shows with the local database and the account. The flows begin alike: a book is
 * opened, `pageCount` awaited, and a paragraph selected by its text, on which a note or a
 * correction then works. The selected words are kept and compared with those marked as noted after
 * a new layout, a new start or a return from the notes tab. Outages, delays and restarts are put
 * between two steps to see that nothing typed is lost or stored twice.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { Note } from "#core/data/backend/records/notes.ts";
import { confirmByKey } from "./app/confirmByKey.ts";
import { enlargeText, goToPage, openBook, pageCount, shownText } from "./app/reader.ts";
import type { Program } from "./driver.ts";
import { send } from "./startWithBackend.ts";
import { startWithBooks } from "./startWithBooks.ts";
import { story } from "./story.ts";

/**
 * `hasText` matches any part of a paragraph, but a click needs exactly one match. The full stop in
 * "at number 8." keeps "at number 80." out.
 */
const paragraph = ({ page }: Program, text: string) =>
  page.locator('[data-testid="clickable-text"]').filter({ hasText: text });
/**
 * The marked pieces are joined without a separator and runs of white space become one blank, as in
 * `selectParagraph`, so that the two can be compared. Without a mark the result is an empty
 * string.
 */
const notedText = async ({ page }: Program) =>
  (await page.locator('[data-kind="noted"]').allTextContents()).join("").replace(/\s+/g, " ");

/**
 * The third click makes the browser select the whole paragraph. The text returned is trimmed,
 * while `notedText` isn't, so a mark that took in a blank at either end would fail the comparison.
 */
async function selectParagraph(program: Program, text: string): Promise<string> {
  await paragraph(program, text).click({ clickCount: 3, position: { x: 60, y: 10 } });
  return program.page.evaluate(() => getSelection()?.toString().trim().replace(/\s+/g, " ") ?? "");
}

test("a note made offline stays on its words in larger text, and reaches the account once", async () => {
  const { program, addCloudBook, backend, token } = await startWithBooks();
  await program.page.setViewportSize({ width: 1280, height: 800 });
  const bookId = await addCloudBook("Ida", story("Ida", 200), "de");
  await openBook(program, bookId);
  await pageCount(program);
  await backend.control?.setOutage("refuse");
  const words = await selectParagraph(program, "at number 8.");
  await program.click("note-btn");
  await program.page.getByTestId("note-input-textarea").fill("So viele Zahlen");
  await program.click("note-save-btn");
  await expect.poll(() => notedText(program)).toBe(words);
  await enlargeText(program, 4);
  await pageCount(program);
  await expect.poll(() => notedText(program)).toBe(words);

  await backend.control?.setOutage(null);
  // The outage is made by the backend, so the browser doesn't notice a lost connection and fires
  // no event of its own when it ends.
  await program.page.evaluate(() => dispatchEvent(new Event("online")));
  const inAccount = async () => {
    const answer = await send("GET", backend, `/api/v1/books/${bookId}/notes`, undefined, token);
    return answer.notes.map(({ note }: Note) => note);
  };
  await expect.poll(inAccount).toEqual(["So viele Zahlen"]);
  // With the book left on its last page, the note's card has to lead back to the noted words, not
  // just reopen the book where it was.
  await goToPage(program, await pageCount(program));
  await program.goTo("/?tab=notes&q=zahlen");
  await program.click("note-card");
  await expect.poll(() => notedText(program)).toBe(words);
  await program.page.locator('[data-instance="reader-menu-btn"]').click();
  await program.click("notes-btn");
  await expect.poll(() => program.page.getByTestId("notes-list-item").count()).toBe(1);

  await program.page.getByTestId("notes-list-item").hover();
  await program.click("note-share-btn");
  await program.click("share-card-save-btn");
  await expect.poll(() => program.downloads()).toEqual([expect.stringMatching(/^corvane-note-.{8}\.png$/)]);
  const picture = readFileSync(join(program.downloadsFolder, program.downloads()[0]!));
  // A PNG file has 8 bytes of signature, then 4 of chunk length and 4 of chunk type, so the width
  // is the big-endian number at byte 16.
  expect(picture.readUInt32BE(16), "width").toBe(1800);

  // After a note is deleted by the keyboard, the focus is still in the panel.
  await program.page.keyboard.press("Escape");
  await program.page.getByTestId("note-delete-btn").focus();
  await confirmByKey(program, "Enter", () => program.page.keyboard.press("Enter"));
  await expect.poll(() => program.page.getByTestId("notes-list-item").count()).toBe(0);
  // When a focused element is removed, the focus falls back to the body, and this count would be
  // 0.
  await expect.poll(() => program.page.locator("aside :focus").count()).toBe(1);
});

test("a corrected paragraph is read, found and quoted with its new words, until the old ones are taken back", async () => {
  const { program, addLocalBook } = await startWithBooks();
  const old = "Sie bat um Infor-\nmation und ging.";
  const bookId = addLocalBook("Scan", `${story("Ida", 10)}\n\n${old}\n\n${story("Otto", 100)}`, {}, "de");
  const isFound = async () => {
    await program.page.keyboard.press("Control+f");
    await program.page.getByTestId("search-input").fill("Auskunft");
    await program.page.getByTestId("search-result-item").waitFor();
    await program.page.keyboard.press("Escape");
  };
  // Both the old and the corrected paragraph begin with "Sie bat um", so this finds it before and
  // after a correction.
  const correct = async () => {
    await selectParagraph(program, "Sie bat um");
    await program.click("fix-text-btn");
  };
  await openBook(program, bookId);
  await pageCount(program);
  await correct();
  await program.page.getByTestId("paragraph-fix-textarea").fill("Sie bat um Auskunft und ging.");
  // A correction that is only typed isn't lost when the window closes.
  await program.restart();
  await openBook(program, bookId);
  await pageCount(program);
  await correct();
  expect(await program.page.getByTestId("paragraph-fix-textarea").inputValue()).toBe("Sie bat um Auskunft und ging.");
  await program.click("paragraph-fix-save");
  await expect.poll(() => shownText(program)).toContain("um Auskunft und");
  await isFound();

  await program.restart();
  await openBook(program, bookId);
  await pageCount(program);
  expect(await shownText(program)).toContain("um Auskunft und");
  await isFound();
  await selectParagraph(program, "Sie bat um");
  await program.click("note-btn");
  expect(await program.page.locator('[data-instance="note-epigraph"]').textContent()).toBe(
    "“Sie bat um Auskunft und ging.”",
  );
  await program.click("note-cancel-btn");

  await correct();
  await program.click("quick-fix-undo");
  await program.click("paragraph-fix-save");
  await expect.poll(() => shownText(program)).toContain("Infor-");

  await correct();
  // An empty correction takes the paragraph off the page. It can't be selected any more, so the
  // undo below doesn't go through `correct`.
  await program.page.getByTestId("paragraph-fix-textarea").fill("");
  await program.click("paragraph-fix-save");
  await expect.poll(() => shownText(program)).not.toContain("Infor-");
  await program.page.locator('[data-instance="undo-fix-btn"]').click();
  await expect.poll(() => shownText(program)).toContain("Infor-");
});

test("a note that is being written when the window closes is there once a book is opened again", async () => {
  const { program, addLocalBook, backend } = await startWithBooks();
  const bookId = addLocalBook("Ida", story("Ida", 200), {}, "de");
  await openBook(program, bookId);
  await pageCount(program);
  const words = await selectParagraph(program, "at number 8.");
  await program.click("note-btn");
  await program.page.getByTestId("note-input-textarea").fill("So viele");
  await program.restart();
  await openBook(program, bookId);
  await expect.poll(() => notedText(program)).toBe(words);
  await program.restart();
  await openBook(program, bookId);
  await expect.poll(() => notedText(program)).toBe(words);
  // The second start could have stored the draft again. `pluck` gives the bare column, so the list
  // has to be this one text.
  expect(program.database().prepare("SELECT note FROM hybrid_notes").pluck().all()).toEqual(["So viele"]);
  await backend.close();
});

const DELAY_MS = 2000;

test("a note whose window closes while a slow line still carries it is there once", async () => {
  const { program, addCloudBook, backend, token } = await startWithBooks();
  const bookId = await addCloudBook("Ida", story("Ida", 20), "de");
  await openBook(program, bookId);
  await pageCount(program);
  await selectParagraph(program, "at number 8.");
  await program.click("note-btn");
  await program.page.getByTestId("note-input-textarea").fill("So viele");
  // Set before the click, since the next matching request gets the delay. The restart then falls
  // between the sending and the answer.
  backend.control!.answerNext({ path: "/api/v1/notes", method: "POST", delayMs: DELAY_MS });
  await program.click("note-save-btn");
  await program.restart();
  await openBook(program, bookId);
  await expect.poll(() => notedText(program)).not.toBe("");
  const arrived = () =>
    backend.control!.requests.filter(({ method, path }) => method === "POST" && path.endsWith("/notes"));
  // The closing window may have sent it twice.
  await expect.poll(() => arrived().length).toBeGreaterThan(1);
  // After this time, the first request has been carried out, too.
  await expect.poll(() => Date.now() - Date.parse(arrived()[0]!.at)).toBeGreaterThan(2 * DELAY_MS);
  // Asked only now, when the first request has had more than 4000 ms for its delay of 2000, so
  // that a second copy would be in the list.
  const { notes } = await send("GET", backend, `/api/v1/books/${bookId}/notes`, undefined, token);
  expect(notes).toHaveLength(1);
  await backend.close();
});
