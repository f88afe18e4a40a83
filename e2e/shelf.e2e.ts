/*
 * Checks the shelf from the first dropped file to a deleted book: local and cloud books side by
 * side, covers, languages, paging, search, focus, and what happens when the backend fails. Each
 * test starts a program and a backend of its own and closes the backend at the end. Books get in
 * through the upload dialog, as a user would add them, or are put directly into the store or the
 * account, after which the page is reloaded or the user signs in. The helpers at the top make the
 * texts and files for these books.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import Database from "better-sqlite3";
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import type { CorvaneBridge } from "#bridge/CorvaneBridge.ts";
import { epub } from "#core/text/import/testing/bookFiles.ts";
import { stories } from "../local-backend/catalog/stories.ts";
import { signIn, signInAsGuest, signOut } from "./app/account.ts";
import { confirmByKey } from "./app/confirmByKey.ts";
import { shownText, waitForText } from "./app/reader.ts";
import { cards, openFromShelf, shownIds, shownTitles } from "./app/shelf.ts";
import { confirmUpload, dropFile, pickFile, upload } from "./app/upload.ts";
import { ANNA, addCloudBook, BEN, BOOKS_PATH, register, send, startWithBackend } from "./startWithBackend.ts";
import { startWithBooks } from "./startWithBooks.ts";

/**
 * Exists only in the program's window, so it may be used only inside functions that are handed to
 * `evaluate`.
 */
declare const corvane: CorvaneBridge;

const storyText = (file: string) =>
  readFileSync(join(import.meta.dirname, "..", "local-backend", "catalog", file), "utf8");

/**
 * The text begins with the title, so the first page shown tells which book was opened.
 */
const opening = (title: string) => `${title}. Es war einmal ein Haus am Deich, und niemand wohnte darin.`;

/**
 * Builds a small EPUB: the container names `book.opf`, whose spine has the single chapter
 * `c.xhtml`. The title is put into the XML as it is, so it must not contain characters such as &
 * or <.
 */
function epubOf(title: string): Uint8Array {
  return epub({
    mimetype: "application/epub+zip",
    "META-INF/container.xml": `<container xmlns="urn:oasis:names:tc:opendocument:xmlns:container" version="1.0">
      <rootfiles><rootfile full-path="book.opf" media-type="application/oebps-package+xml"/></rootfiles></container>`,
    "book.opf": `<package xmlns="http://www.idpf.org/2007/opf" version="3.0"><metadata
      xmlns:dc="http://purl.org/dc/elements/1.1/"><dc:title>${title}</dc:title><dc:creator>M. Duval</dc:creator></metadata>
      <manifest><item id="c" href="c.xhtml" media-type="application/xhtml+xml"/></manifest>
      <spine><itemref idref="c"/></spine></package>`,
    "c.xhtml": `<html xmlns="http://www.w3.org/1999/xhtml"><body><h1>Un</h1>${"<p>Le chat dort dans le jardin.</p>".repeat(8)}
      </body></html>`,
  });
}

/** The pictures in `docs/` are made on the way, when a folder for them is named. `pngquant` makes them small. */
async function takePicture(page: Page, name: string): Promise<void> {
  // Without the variable the function returns at once, so an ordinary run neither waits nor writes
  // a file.
  const folder = process.env.README_PICTURES;
  if (!folder) return;
  await page.waitForTimeout(700);
  await page.screenshot({ path: join(folder, `${name}.png`) });
}

test("a guest drops a file on the window, keeps it on this computer and reads its first page", async () => {
  const { backend, program } = await startWithBackend();
  const { page } = program;
  await page.setViewportSize({ width: 1280, height: 800 });
  await signInAsGuest(program);
  await page.getByTestId("empty-shelf").waitFor();

  // A file can be dropped on any tab. Then the shelf is shown with the new book.
  await program.click("home-tab-notes");
  await page.getByRole("heading", { name: "Notes", exact: true }).waitFor({ state: "attached" });
  await dropFile(program, "Das Haus am Deich.txt", storyText("das-haus-am-deich.txt"));
  await confirmUpload(program);
  await cards(program).waitFor();
  expect(await cards(program).getAttribute("data-book-id")).toMatch(/^local_/);

  await openFromShelf(program, "Das Haus am Deich");
  expect(await shownText(program)).toContain("Deich");
  await takePicture(page, "reader");
  // Each request becomes one line of method, path and body, so a single pattern can look for the
  // book's id or title anywhere in it. Requests with "client-logs" are left out of the check.
  const sent = backend.control!.requests.map(({ method, path, body }) => `${method} ${path} ${body}`);
  expect(sent.filter((request) => /local_|Deich/.test(request) && !request.includes("client-logs"))).toEqual([]);
  await backend.close();
});

test("a double click puts a book on the shelf or opens it, and does nothing to what it brings up", async () => {
  const { program, backend, addLocalBook } = await startWithBooks();
  const { page } = program;
  await page.setViewportSize({ width: 1280, height: 720 });
  for (const title of ["Eins", "Zwei", "Drei", "Vier", "Fünf", "Sechs"]) addLocalBook(title, opening(title).repeat(40));
  await page.reload();
  await expect.poll(() => cards(program).count()).toBe(6);
  // Splits a double click in two. The second press comes only when the first has brought up its
  // result, and the mouse has not moved, so it lands on whatever now lies there. Since a second
  // press normally selects a word, an empty selection is checked too.
  const clickTwice = async (target: Locator, between: () => Promise<unknown>) => {
    await target.click();
    await between();
    await page.mouse.down({ clickCount: 2 });
    await page.mouse.up({ clickCount: 2 });
    expect(await page.evaluate(() => getSelection()?.toString())).toBe("");
  };

  await clickTwice(page.getByTestId("home-upload-btn"), () => page.getByTestId("upload-modal").waitFor());
  await pickFile(program, "Sieben.txt", opening("Sieben"));
  await program.click("upload-dest-local");
  await clickTwice(page.getByTestId("dialog-cta"), () => cards(program).nth(6).waitFor());
  // The newest book stands first: Sieben, Sechs, Fünf, Vier, Drei, Zwei, Eins. The card at index 5
  // is therefore Zwei.
  await clickTwice(cards(program).nth(5), () => waitForText(program));
  expect(await shownText(program)).toContain("Zwei.");

  await program.goTo("/");
  await cards(program).first().hover();
  // The first click makes the button ask for confirmation. The second, coming so soon, must not
  // count as the answer, so the button still has to be asking.
  await page.getByTestId("book-delete-btn").dblclick();
  expect(await page.getByTestId("book-delete-btn").getAttribute("data-confirming")).not.toBeNull();
  await backend.close();
});

test("an EPUB put into the account is there on another computer; a book of this one stays, for its reader only", async () => {
  const { backend, program, start } = await startWithBackend();
  const { page } = program;
  await register(backend, ANNA);
  await register(backend, BEN);
  await signIn(program, ANNA);
  await upload(program, "livre.epub", epubOf("Le chat"), "cloud");
  await upload(program, "Nur hier.txt", opening("Nur hier"));
  await expect.poll(() => shownTitles(program)).toEqual(["Nur hier", "Le chat"]);

  await page.getByTestId("book-card-title").first().click();
  // Clicking the title opens it for editing with the caret at its end, so the typed word is added
  // to the old name.
  await page.keyboard.type(" gelesen");
  await page.keyboard.press("Enter");
  await expect.poll(() => shownTitles(program)).toEqual(["Nur hier gelesen", "Le chat"]);

  const elsewhere = await start();
  await signIn(elsewhere, ANNA);
  await expect.poll(() => shownTitles(elsewhere)).toEqual(["Le chat"]);
  await openFromShelf(elsewhere, "Le chat");
  expect(await shownText(elsewhere)).toContain("Le chat dort");

  // Opening this book makes it the last one read. That is why the order of the two titles is
  // reversed when Anna signs in again.
  await openFromShelf(program, "Le chat");
  await signOut(program);
  await signIn(program, BEN);
  // The local book is still on this computer, but it belongs to Anna, so Ben's shelf has to be
  // empty.
  await page.getByTestId("empty-shelf").waitFor();
  await signOut(program);
  await signIn(program, ANNA);
  await expect.poll(() => shownTitles(program)).toEqual(["Le chat", "Nur hier gelesen"]);
  await backend.close();
});

test("a cover that would stop the window is drawn anew: on books that have it already, here and in the account", async () => {
  const { program, backend, token, addLocalBook } = await startWithBooks();
  // Ten times ten, and so on.
  const groups = Array.from({ length: 9 }, (_, at) => `<g id="g${at + 1}">${`<use href="#g${at}"/>`.repeat(10)}</g>`);
  // `g0` is one rectangle, `g1` draws it 10 times, `g2` 100 times, and `g9` 1,000,000,000 times,
  // all from a file of a few kilobytes.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg"><rect id="g0" width="9" height="9"/>${groups.join("")}</svg>`;
  const cover = Buffer.from(svg).toString("base64");
  await addCloudBook(backend, token, { title: "Cloud", text: opening("Cloud"), cover, coverMime: "image/svg+xml" });
  const id = addLocalBook("Local", opening("Local"));
  // The function runs in the window and cannot see variables of the test, so id and picture are
  // passed as arguments.
  await program.page.evaluate(([id, svg]) => corvane.covers.save(id, new TextEncoder().encode(svg), "svg"), [
    id,
    svg,
  ] as const);
  const database = new Database(join(program.profile, "corvane.db"));
  // Writes the cover straight into the database, past any check made when a cover is added, as on
  // a book that has it already. There is no WHERE, so every row of the table gets this address.
  database.prepare("UPDATE hybrid_books SET cover_url = ?").run(`media://corvane/covers/${id}.svg`);
  database.close();

  await program.page.reload();
  // One drawn cover for the cloud book and one for the local book. Opening a book afterwards shows
  // that the window still responds.
  await expect.poll(() => program.page.getByTestId("generated-cover-art").count()).toBe(2);
  await openFromShelf(program, "Local");
  await backend.close();
});

test("books in eleven languages stand on one shelf, with a filter for each", async () => {
  const { backend, program } = await startWithBackend();
  const { page } = program;
  await page.setViewportSize({ width: 1280, height: 838 });
  const { token } = await register(backend, ANNA);
  for (const [index, { title, language, file }] of stories.entries()) {
    const bookId = await addCloudBook(backend, token, { title, language, text: storyText(file) });
    // Steps of 5 modulo 12 give 0, 5, 10, 3, 8 and so on. As 5 and 12 have no common factor, the
    // twelve books get twelve different amounts of progress, from 0 to 11/12.
    const progress = ((index * 5) % 12) / 12;
    await send("PUT", backend, BOOKS_PATH, { action: "saveProgress", bookId, progress }, token);
  }
  await signIn(program, ANNA);
  await expect.poll(() => cards(program).count()).toBe(12);
  await takePicture(page, "shelf");

  await program.click("bookshelf-filter-lang");
  // The twelve books are in eleven languages, so the list has one option more than there are
  // languages.
  expect(await page.getByRole("option").count()).toBe(12);
  await program.click("bookshelf-filter-lang-option-ja");
  await expect.poll(() => shownTitles(program)).toEqual(["終点の図書館"]);
  await backend.close();
});

test("what a guest kept in the cloud stands on the shelf of the account made afterwards", async () => {
  const { backend, program } = await startWithBackend();
  await signInAsGuest(program);
  await program.page.getByTestId("empty-shelf").waitFor();
  await upload(program, "livre.epub", epubOf("Le chat"), "cloud");
  await cards(program).waitFor();
  await signOut(program);
  // The account is made only after the guest has uploaded and signed out, so the book must have
  // been carried over from the guest.
  await register(backend, ANNA);
  await signIn(program, ANNA);
  await openFromShelf(program, "Le chat");
  expect(await shownText(program)).toContain("Le chat dort");
  await backend.close();
});

test("a shelf of two places is paged, filtered and searched as one, and stands without its backend", async () => {
  const { backend, program } = await startWithBackend();
  const { page } = program;
  const { token } = await register(backend, ANNA);
  const cloudIds: string[] = [];
  for (let number = 1; number <= 20; number++) {
    const title = `Cloud ${number}`;
    const language = number % 4 === 0 ? "fr" : "de";
    cloudIds.push(await addCloudBook(backend, token, { title, language, text: `${title}.` }));
  }
  await signIn(program, ANNA);
  for (let number = 1; number <= 5; number++) await upload(program, `Hier ${number}.txt`, opening(`Hier ${number}`));
  // The local books were added last, so all five stand on the first page, and their ids can be
  // read there.
  await expect.poll(() => page.locator('[data-book-id^="local_"]').count()).toBe(5);
  const localIds = (await shownIds(program)).filter((id) => id.startsWith("local_"));

  // Collects ids over all pages. With 12 cards to a page the set has to grow to 12, 24 and 25; a
  // book listed on two pages would leave it too small. Reading the same page repeatedly while
  // polling does no harm, as a set keeps each id once.
  const listed = new Set<string>();
  for (const [index, count] of [12, 24, 25].entries()) {
    await program.click(`pagination-page-${index + 1}`);
    await expect
      .poll(async () => {
        for (const id of await shownIds(program)) listed.add(id);
        return listed.size;
      })
      .toBe(count);
  }
  expect([...listed].sort()).toEqual([...cloudIds, ...localIds].sort());
  expect(await cards(program).count()).toBe(1);
  const query = () => new URL(page.url()).search;
  await expect.poll(query).toBe("?page=3");

  // When its last book is deleted, the last page is gone, and the one before is shown.
  await cards(program).hover();
  // The first click asks and the second confirms. With 24 books left there are exactly two full
  // pages.
  await program.click("book-delete-btn");
  await program.click("book-delete-btn");
  await expect.poll(() => cards(program).count()).toBe(12);
  await expect.poll(query).toBe("?page=2");

  // A book leads back to the place on the shelf from which it was opened, also by way of the voices.
  const scrolledTo = () => page.locator(".page-ground").evaluate((screen) => Math.round(screen.scrollTop));
  await cards(program).last().scrollIntoViewIfNeeded();
  const place = await scrolledTo();
  // Makes sure that the shelf is really scrolled. Otherwise a return to the top would pass for a
  // return to the same place.
  expect(place).toBeGreaterThan(100);
  await cards(program).last().click();
  await program.click("user-menu-btn");
  await program.click("user-menu-voices-link");
  await page.locator('[data-instance="app-header-back"]').click();
  await page.locator('[data-instance="reader-back-btn"]').click();
  await expect.poll(scrolledTo).toBe(place);
  await expect.poll(() => cards(program).count()).toBe(12);

  // A refresh that was begun before the search is answered after it, and changes nothing.
  backend.control!.answerNext({ path: BOOKS_PATH, delayMs: 600 });
  await program.click("bookshelf-refresh");
  await page.getByTestId("bookshelf-search").pressSequentially("cloud 20");
  await expect.poll(() => shownTitles(program)).toEqual(["Cloud 20"]);
  // The delayed refresh has ended once the button is no longer busy. Only then does the second
  // look at the titles prove that its late answer did not replace the search result.
  await page.locator("[data-testid='bookshelf-refresh']:not([aria-busy])").waitFor();
  expect(await shownTitles(program)).toEqual(["Cloud 20"]);
  await expect.poll(query).toBe("?q=cloud+20");
  await openFromShelf(program, "Cloud 20");
  await page.locator('[data-instance="reader-back-btn"]').click();
  await expect.poll(() => shownTitles(program)).toEqual(["Cloud 20"]);

  await backend.control!.setOutage("refuse");
  // After a restart there is a new window. The `page` taken at the start belongs to the old one,
  // so `program.page` is used from here on.
  await program.restart();
  await program.click("pagination-next");
  await expect.poll(() => program.page.locator(".book-card[data-disabled]").count()).toBeGreaterThan(0);
  // The shelf is shown from what this computer kept, and cloud books that cannot be opened are
  // disabled. That alone must not bring up an error.
  expect(await program.page.getByTestId("home-error-banner").count()).toBe(0);
  await program.page.getByTestId("bookshelf-search").fill("cloud");
  // Of the cloud books only the two opened earlier can still be read: the last one on page 2 and
  // Cloud 20.
  await expect.poll(() => program.page.locator("a.book-card-link").count()).toBe(2);
  await openFromShelf(program, "Cloud 20");
  expect(await shownText(program)).toContain("Cloud 20");
  await program.page.goBack();

  // While the shelf is being loaded, a click does nothing.
  await cards(program).first().waitFor();
  // Waits until the shelf is no longer loading, since a click before that would be lost. A refresh
  // asked for by hand does report the failure, unlike the start.
  await program.page.locator("[data-testid='bookshelf-refresh']:not([aria-busy])").click();
  await program.page.getByTestId("home-error-banner").waitFor();
  await backend.control!.setOutage(null);
  // The button in the banner loads the shelf again. With the backend back, no card may stay
  // disabled and the banner has to go.
  await program.page.getByTestId("home-error-banner").getByRole("button").click();
  await expect.poll(() => program.page.locator(".book-card[data-disabled]").count()).toBe(0);
  expect(await program.page.getByTestId("home-error-banner").count()).toBe(0);
  await backend.close();
});

test("with the keyboard alone: a menu closes when Tab leaves it, and a deleted book leaves the focus to the next", async () => {
  const { program, backend, addLocalBook } = await startWithBooks();
  const { page } = program;
  for (const title of ["Eins", "Zwei", "Drei"]) addLocalBook(title, opening(title));
  await page.reload();
  await expect.poll(() => shownTitles(program)).toEqual(["Drei", "Zwei", "Eins"]);
  // The text of the card that holds the focus, or an empty string when the focus is on no card.
  const focused = () => page.evaluate(() => document.activeElement?.closest("[data-book-id]")?.textContent ?? "");

  await page.getByTestId("bookshelf-filter-lang").focus();
  await page.keyboard.press("Enter");
  const filter = page.getByRole("listbox");
  for (const language of await filter.getByRole("option").all()) {
    await page.keyboard.press("Tab");
    expect(await language.evaluate((option) => option === document.activeElement)).toBe(true);
  }
  // Tab has stopped at every option in turn, so one more press leaves the list, which has to
  // close.
  await page.keyboard.press("Tab");
  await filter.waitFor({ state: "detached" });

  // Deleting Zwei from Drei, Zwei, Eins moves the focus to Eins, the one after it. Eins is then
  // the last, so deleting it moves the focus back to Drei. Each deletion uses a different key.
  for (const [title, next, key] of [
    ["Zwei", "Eins", "Enter"],
    ["Eins", "Drei", "Space"],
  ] as const) {
    const card = cards(program).filter({ hasText: title });
    await card.getByRole("link").first().focus();
    const deletion = card.getByTestId("book-delete-btn");
    // Presses Tab until the delete button has the focus. If the keyboard could not reach it, the
    // loop would go on until the test runs out of time.
    while (!(await deletion.evaluate((button) => button === document.activeElement))) await page.keyboard.press("Tab");
    await confirmByKey(program, key, () => page.keyboard.press(key));
    await card.waitFor({ state: "detached" });
    await expect.poll(focused).toContain(next);
  }
  await backend.close();
});

test("a deletion that the account refuses is called one, and can be asked for again", async () => {
  const { program, backend, addCloudBook } = await startWithBooks();
  await addCloudBook("Eins", opening("Eins"));
  await program.page.reload();
  // Only the next deletion is refused. The one started from the banner's button goes through to
  // the backend, so the card disappears without another confirmation.
  backend.control!.answerNext({ path: `${BOOKS_PATH}*`, method: "DELETE", status: 403 });
  const card = cards(program);
  await card.hover();
  for (let press = 0; press < 2; press += 1) await card.getByTestId("book-delete-btn").click();
  const banner = program.page.getByTestId("home-error-banner");
  expect(await banner.textContent()).toContain("Failed to delete book.");
  await banner.getByRole("button").click();
  await card.waitFor({ state: "detached" });
  expect(await banner.count()).toBe(0);
  await backend.close();
});
