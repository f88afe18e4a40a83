import { expect, test } from "vitest";
import { askBook, connectModels, openChat } from "./app/models.ts";
import { openBook } from "./app/reader.ts";
import { waitForShelf } from "./app/shelf.ts";
import { auditPage } from "./auditPage.ts";
import { startModelServer } from "./model-server/startModelServer.ts";
import { whatIsSaid } from "./said/whatIsSaid.ts";
import { BOOKS_PATH, send } from "./startWithBackend.ts";
import { startWithBooks } from "./startWithBooks.ts";

const TEXT = `Kapitel 1

Der alte Fischer ging früh zum Wasser. Dort lag sein Boot.

Kapitel 2

Es regnete.`;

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
/** The tabs of Home, each with what shows that it has loaded. */
const HOME_TABS = {
  "home-tab-vocab": "vocab-book-card",
  "home-tab-notes": "note-volume",
  "home-tab-library": "library-search-input",
  "home-tab-shelf": "book-card-title",
};
const READER_PANELS = ["toc-btn", "bookmarks-btn", "vocabulary-btn", "notes-btn", "chat-btn", "reader-ai-settings-btn"];

const ANSWERS = {
  "Word:": '{"base": "gehen", "pos": "verb", "meaning": "to go"}',
  Conjugate: '{"tenses": ["Präsens", "Präteritum"], "conjugation": [["gehe", "gehst"], ["ging", "gingst"]]}',
  "Analyze these": JSON.stringify([
    {
      originalText: "Der alte Fischer ging früh zum Wasser.",
      translation: "The old fisherman went to the water early.",
      structure: "One main clause",
      words: [{ word: "alte", base: "alt", pos: "adjective", meaning: "old" }],
    },
  ]),
  "Warum?": "Darum.",
};

test.each(["light", "dark"])("every screen can be read and used by everybody, in the %s theme", async (theme) => {
  const model = await startModelServer();
  const { program, backend, token, addCloudBook, addLocalBook } = await startWithBooks({
    CORVANE_LOCAL_LLM_URL: model.origin,
  });
  const { page } = program;
  for (const [words, reply] of Object.entries(ANSWERS)) model.answer(words, reply);
  const faults: Record<string, string[]> = {};
  const said: string[] = [];
  let parts: string[] = [];
  const inspect = async (name: string) => {
    // Waits for the end of all animations, so that nothing is judged halfway.
    await page.evaluate(() => Promise.allSettled(document.getAnimations().map((animation) => animation.finished)));
    const found = await auditPage(page);
    if (found.length > 0) faults[name] = found;
    // What stays from one view to the next is only noted at its first view.
    const before = parts;
    parts = (await whatIsSaid(page)).split(/\n(?=- )/);
    said.push(`\n# ${name}`, ...parts.filter((part) => !before.includes(part)));
  };
  const open = async (address: string) => {
    await program.load(address);
    // Without this, another section of the same address wouldn't be loaded as a new page.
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
  await send("POST", backend, "/api/v1/notes", { ...note, startOffset: 59, endOffset: 68 }, token);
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
    await inspect(address.replace(bookId, "ID"));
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
    const close = page.locator('aside, [role="dialog"]').getByRole("button", { name: "Close" });
    await close.waitFor();
    await inspect(panel);
    await close.click();
  }
  for (const tool of ["search-btn", "ink-pen-btn"]) {
    await page.locator(`[data-instance="${tool}"]`).click();
    await inspect(tool);
    await page.keyboard.press("Escape");
  }

  await connectModels(program, model);
  await page.reload();
  await openBook(program, bookId);
  await page.locator('[data-word="ging"]').click();
  await page.getByTestId("mark-vocab-btn").waitFor();
  await inspect("word card");
  await page.keyboard.press("Escape");
  await page.locator('[data-word="alte"]').click({ clickCount: 3 });
  await program.click("analyze-btn");
  await page.getByTestId("analysis-translation").waitFor();
  await inspect("analysis");
  await page.keyboard.press("Escape");
  await page.locator('[data-word="regnete"]').click({ clickCount: 3 });
  await inspect("selection");
  await program.click("note-btn");
  await inspect("new note");
  await page.keyboard.press("Escape");
  await openChat(program);
  await askBook(program, "Warum?");
  await page.getByText("Darum.").waitFor();
  await inspect("answer");

  await page.evaluate(() => localStorage.removeItem("corvane_session_token"));
  for (const address of ["/login", "/register", "/forgot-password", "/reset-password?userId=a&secret=b"]) {
    await open(address);
    await inspect(address.replace(bookId, "ID"));
  }
  expect(faults).toEqual({});
  if (theme === "light") await expect(`${said.join("\n").trim()}\n`).toMatchFileSnapshot("said/screens.txt");
  await model.close();
  await backend.close();
});
