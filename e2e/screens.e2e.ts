import { expect, test } from "vitest";
import { openBook } from "./app/reader.ts";
import { waitForShelf } from "./app/shelf.ts";
import { auditPage } from "./auditPage.ts";
import { startModelServer } from "./model-server/startModelServer.ts";
import { BOOKS_PATH, send } from "./startWithBackend.ts";
import { startWithBooks } from "./startWithBooks.ts";

const TEXT = "Der alte Fischer ging früh zum Wasser. Dort lag sein Boot.";

const SCREENS = [
  "/settings#account",
  "/settings#reading",
  "/settings#ai",
  "/settings#language",
  "/settings#voice",
  "/settings#updater",
  "/voices",
  "/vocabulary",
  "/review",
  "/onboarding",
  "/nowhere",
];
/** Each with what shows that it has loaded. */
const HOME_TABS = {
  "home-tab-vocab": "vocab-book-card",
  "home-tab-notes": "note-volume",
  "home-tab-library": "library-search-input",
  "home-tab-shelf": "book-card-title",
};
const READER_PANELS = ["toc-btn", "bookmarks-btn", "vocabulary-btn", "notes-btn", "chat-btn", "reader-ai-settings-btn"];

test.each(["light", "dark"])("every screen can be read and used by everybody, in the %s theme", async (theme) => {
  const model = await startModelServer();
  const { program, backend, token, addCloudBook, addLocalBook } = await startWithBooks({
    CORVANE_LOCAL_LLM_URL: model.origin,
  });
  const { page } = program;
  const faults: Record<string, string[]> = {};
  const inspect = async (name: string) => {
    // Nothing is judged halfway between two looks.
    await page.evaluate(() => Promise.allSettled(document.getAnimations().map((animation) => animation.finished)));
    const found = await auditPage(page);
    if (found.length > 0) faults[name] = found;
  };
  const open = async (address: string) => {
    await program.load(address);
    // Another section of the same address is no other page to the browser.
    await page.reload();
    await page.locator("main").first().waitFor({ state: "attached" });
    await page.waitForLoadState("networkidle");
  };
  await page.emulateMedia({ reducedMotion: "reduce" });
  await page.evaluate((theme) => localStorage.setItem("corvane-theme", theme), theme);
  const bookId = await addCloudBook("Fischer", TEXT, "de");
  addLocalBook("聊斋志异", "从前有一个人。", {}, "zh");
  const deletedId = await addCloudBook("Gelöscht", "Ein Boot war es.", "de");
  const word = { word: "Boot", baseForm: null, language: "de", page: 1, meaning: "boat", forms: ["Boot"] };
  for (const book of [bookId, deletedId]) {
    await send("POST", backend, "/api/v1/vocabulary", { ...word, bookId: book }, token);
  }
  await send("DELETE", backend, `${BOOKS_PATH}?id=${deletedId}`, undefined, token);
  const note = { bookId, page: 1, highlightedText: "sein Boot", note: "his boat", title: "", color: "yellow" };
  await send("POST", backend, "/api/v1/notes", { ...note, startOffset: 49, endOffset: 58 }, token);
  await page.reload();
  await waitForShelf(program);

  for (const [tab, content] of Object.entries(HOME_TABS)) {
    await program.click(tab);
    await page.getByTestId(content).first().waitFor();
    await inspect(tab);
  }
  await program.click("home-tab-vocab");
  await program.click("vocab-view");
  await page.getByTestId("vocabulary-list").waitFor();
  await inspect("list of words");
  await program.click("home-tab-shelf");
  await program.click("user-menu-btn");
  await inspect("user menu");
  await page.keyboard.press("Escape");
  await program.click("home-upload-btn");
  await inspect("upload");
  await page.keyboard.press("Escape");

  for (const address of [...SCREENS, `/vocabulary/${bookId}`, `/books/${bookId}/settings`]) {
    await open(address);
    await inspect(address);
  }
  await open("/settings#ai");
  if (!(await page.getByTestId("local-model").first().isVisible())) await page.locator(".ai-expand").first().click();
  await page.getByTestId("local-model").first().waitFor();
  await inspect("local model");

  await openBook(program, bookId);
  await inspect("reader");
  await page.locator('[data-instance="add-bookmark-btn"]').click();
  await inspect("bookmark dialog");
  await program.click("bookmark-save-btn");
  for (const panel of READER_PANELS) {
    await page.locator('[data-instance="reader-menu-btn"]').click();
    await program.click(panel);
    await inspect(panel);
    await page.keyboard.press("Escape");
  }
  for (const tool of ["search-btn", "ink-pen-btn"]) {
    await page.locator(`[data-instance="${tool}"]`).click();
    await inspect(tool);
    await page.keyboard.press("Escape");
  }

  await page.evaluate(() => localStorage.removeItem("corvane_session_token"));
  for (const address of ["/login", "/register", "/forgot-password", "/reset-password?userId=a&secret=b"]) {
    await open(address);
    await inspect(address);
  }
  expect(faults).toEqual({});
  await model.close();
  await backend.close();
});
