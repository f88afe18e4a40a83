import { readFileSync } from "node:fs";
import { join } from "node:path";
import { strToU8, zipSync } from "fflate";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { stories } from "../local-backend/catalog/stories.ts";
import type { Program } from "./driver.ts";
import { ANNA, addCloudBook, BEN, BOOKS_PATH, register, send, signIn, startWithBackend } from "./startWithBackend.ts";

const storyText = (file: string) =>
  readFileSync(join(import.meta.dirname, "..", "local-backend", "catalog", file), "utf8");

const textFile = (title: string, text = `${title}. Es war einmal ein Haus am Deich, und niemand wohnte darin.`) => ({
  name: `${title}.txt`,
  mimeType: "text/plain",
  buffer: Buffer.from(text),
});
type TestFile = ReturnType<typeof textFile>;

function epub(title: string): TestFile {
  const parts = {
    mimetype: "application/epub+zip",
    "META-INF/container.xml": `<container xmlns="urn:oasis:names:tc:opendocument:xmlns:container" version="1.0">
      <rootfiles><rootfile full-path="book.opf" media-type="application/oebps-package+xml"/></rootfiles></container>`,
    "book.opf": `<package xmlns="http://www.idpf.org/2007/opf" version="3.0"><metadata
      xmlns:dc="http://purl.org/dc/elements/1.1/"><dc:title>${title}</dc:title><dc:creator>M. Duval</dc:creator></metadata>
      <manifest><item id="c" href="c.xhtml" media-type="application/xhtml+xml"/></manifest>
      <spine><itemref idref="c"/></spine></package>`,
    "c.xhtml": `<html xmlns="http://www.w3.org/1999/xhtml"><body><h1>Un</h1>${"<p>Le chat dort dans le jardin.</p>".repeat(8)}
      </body></html>`,
  };
  const zip = zipSync(Object.fromEntries(Object.entries(parts).map(([name, text]) => [name, strToU8(text)])));
  return { name: "livre.epub", mimeType: "application/epub+zip", buffer: Buffer.from(zip) };
}

async function signOut(program: Program): Promise<void> {
  await program.click("user-menu-btn");
  await program.click("user-menu-signout");
  await program.page.getByTestId("login-form").waitFor();
}

async function upload(program: Program, file: TestFile, kind: "local" | "cloud"): Promise<void> {
  await program.click("home-upload-btn");
  await program.page.getByTestId("upload-file-input").setInputFiles(file);
  await program.click(`upload-dest-${kind}`);
  await program.click("dialog-cta");
  await program.page.getByTestId("upload-modal").waitFor({ state: "detached" });
}

function dropOnWindow(page: Page, { name, buffer }: TestFile): Promise<void> {
  return page.evaluate(
    ([fileName, text]) => {
      const dataTransfer = new DataTransfer();
      dataTransfer.items.add(new File([text], fileName, { type: "text/plain" }));
      for (const type of ["dragenter", "dragover", "drop"]) {
        document.querySelector("h2")?.dispatchEvent(new DragEvent(type, { dataTransfer, bubbles: true }));
      }
    },
    [name, buffer.toString()] as const,
  );
}

const cards = (page: Page) => page.locator("[data-book-id]");
const shownIds = (page: Page) =>
  cards(page).evaluateAll((all) => all.map((card) => (card as HTMLElement).dataset.bookId ?? ""));
const titles = (page: Page) => page.getByTestId("book-card-title").allTextContents();

/** The pictures in `docs/` are made on the way, when a folder for them is named. `pngquant` makes them small. */
async function takePicture(page: Page, name: string): Promise<void> {
  const folder = process.env.README_PICTURES;
  if (!folder) return;
  await page.waitForTimeout(700);
  await page.screenshot({ path: join(folder, `${name}.png`) });
}

test("a guest drops a file on the window, keeps it on this computer and reads its first page", async () => {
  const { backend, program } = await startWithBackend();
  const { page } = program;
  await page.setViewportSize({ width: 1280, height: 800 });
  await program.click("login-guest");
  await program.click("guest-dialog-start");
  await page.getByTestId("empty-shelf").waitFor();

  await dropOnWindow(page, textFile("Das Haus am Deich", storyText("das-haus-am-deich.txt")));
  await program.click("upload-dest-local");
  await program.click("dialog-cta");
  await cards(page).waitFor();
  expect(await cards(page).getAttribute("data-book-id")).toMatch(/^local_/);

  await cards(page).click();
  await expect.poll(() => page.locator(".reader-content").textContent()).toContain("Deich");
  await takePicture(page, "reader");
  const sent = backend.control!.requests.map(({ method, path, body }) => `${method} ${path} ${body}`);
  expect(sent.filter((request) => /local_|Deich/.test(request) && !request.includes("client-logs"))).toEqual([]);
  await backend.close();
});

test("an EPUB put into the account is there on another computer; a book of this one stays, for its reader only", async () => {
  const { backend, program, start } = await startWithBackend();
  const { page } = program;
  await register(backend, ANNA);
  await register(backend, BEN);
  await signIn(program, ANNA);
  await upload(program, epub("Le chat"), "cloud");
  await upload(program, textFile("Nur hier"), "local");
  await expect.poll(() => titles(page)).toEqual(["Nur hier", "Le chat"]);

  await page.getByTestId("book-card-title").first().click();
  await page.keyboard.type(" gelesen");
  await page.keyboard.press("Enter");
  await expect.poll(() => titles(page)).toEqual(["Nur hier gelesen", "Le chat"]);

  const elsewhere = await start();
  await signIn(elsewhere, ANNA);
  await expect.poll(() => titles(elsewhere.page)).toEqual(["Le chat"]);
  await cards(elsewhere.page).click();
  await expect.poll(() => elsewhere.page.locator(".reader-content").textContent()).toContain("Le chat dort");

  await cards(page).last().click();
  await page.getByTestId("reader-page").waitFor();
  await signOut(program);
  await signIn(program, BEN);
  await page.getByTestId("empty-shelf").waitFor();
  await signOut(program);
  await signIn(program, ANNA);
  await expect.poll(() => titles(page)).toEqual(["Le chat", "Nur hier gelesen"]);
  await backend.close();
});

test("books in eleven languages stand on one shelf, with a filter for each", async () => {
  const { backend, program } = await startWithBackend();
  const { page } = program;
  await page.setViewportSize({ width: 1280, height: 838 });
  const { token } = await register(backend, ANNA);
  for (const [index, { title, language, file }] of stories.entries()) {
    const bookId = await addCloudBook(backend, token, { title, language, text: storyText(file) });
    const progress = ((index * 5) % 12) / 12;
    await send("PUT", backend, BOOKS_PATH, { action: "saveProgress", bookId, progress }, token);
  }
  await signIn(program, ANNA);
  await expect.poll(() => cards(page).count()).toBe(12);
  await takePicture(page, "shelf");

  await program.click("bookshelf-filter-lang");
  expect(await page.getByRole("option").count()).toBe(12);
  await program.click("bookshelf-filter-lang-option-ja");
  await expect.poll(() => titles(page)).toEqual(["終点の図書館"]);
  await backend.close();
});

test("what a guest kept in the cloud stands on the shelf of the account made afterwards", async () => {
  const { backend, program } = await startWithBackend();
  await program.click("login-guest");
  await program.click("guest-dialog-start");
  await program.page.getByTestId("empty-shelf").waitFor();
  await upload(program, epub("Le chat"), "cloud");
  await cards(program.page).waitFor();
  await signOut(program);
  await register(backend, ANNA);
  await signIn(program, ANNA);
  await cards(program.page).click();
  await expect.poll(() => program.page.locator(".reader-content").textContent()).toContain("Le chat dort");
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
  for (let number = 1; number <= 7; number++) await upload(program, textFile(`Hier ${number}`), "local");
  await expect.poll(() => page.locator('[data-book-id^="local_"]').count()).toBe(7);
  const localIds = (await shownIds(page)).filter((id) => id.startsWith("local_"));

  const listed = new Set<string>();
  for (const [index, count] of [12, 24, 27].entries()) {
    await program.click(`pagination-page-${index + 1}`);
    await expect
      .poll(async () => {
        for (const id of await shownIds(page)) listed.add(id);
        return listed.size;
      })
      .toBe(count);
  }
  expect([...listed].sort()).toEqual([...cloudIds, ...localIds].sort());
  expect(await cards(page).count()).toBe(3);
  expect(new URL(page.url()).search).toBe("?page=3");

  // What was asked for before the search is answered after it.
  backend.control!.answerNext({ path: BOOKS_PATH, delayMs: 600 });
  await program.click("bookshelf-refresh");
  await page.getByTestId("bookshelf-search").pressSequentially("cloud 20");
  await expect.poll(() => titles(page)).toEqual(["Cloud 20"]);
  await page.waitForTimeout(700);
  expect(await titles(page)).toEqual(["Cloud 20"]);
  expect(new URL(page.url()).search).toBe("?q=cloud+20");
  await page.locator("[data-book-id]").click();
  await page.locator(".reader-content").waitFor();

  await backend.control!.setOutage("refuse");
  await program.restart();
  await program.click("pagination-next");
  await expect.poll(() => program.page.locator(".book-card[data-disabled]").count()).toBeGreaterThan(0);
  expect(await program.page.getByTestId("home-error-banner").count()).toBe(0);
  await program.page.getByTestId("bookshelf-search").fill("cloud");
  await expect.poll(() => program.page.locator("a.book-card-link").count()).toBe(1);
  await program.page.locator("a.book-card-link").click();
  await expect.poll(() => program.page.locator(".reader-content").textContent()).toContain("Cloud 20");
  await program.page.goBack();

  await program.click("bookshelf-refresh");
  await program.page.getByTestId("home-error-banner").waitFor();
  await backend.control!.setOutage(null);
  await program.page.getByTestId("home-error-banner").getByRole("button").click();
  await expect.poll(() => program.page.locator(".book-card[data-disabled]").count()).toBe(0);
  expect(await program.page.getByTestId("home-error-banner").count()).toBe(0);
  await backend.close();
});
