/*
 * Leads the program through its screens in both themes and has each one audited for readability,
 * for what is read aloud and for high contrast. Books, words, notes and a bookmark are sent in
 * first, so that lists and panels have something to show. Every stop calls inspect, which waits
 * for rest and files what it finds under the name of the screen. The order matters: models are
 * connected late, and the session is ended last, before the screens for signing in. Only at the
 * very end are the collected faults compared with none.
 */
import { expect, test } from "vitest";
import englishDesktop from "#locales/desktop/en.ts";
import english from "#locales/main/en.ts";
import { askBook, connectModels, openChat } from "./app/models.ts";
import { openBook } from "./app/reader.ts";
import { waitForShelf } from "./app/shelf.ts";
import { auditHighContrast, auditPage } from "./auditPage.ts";
import { auditSpeech } from "./auditSpeech.ts";
import { startModelServer } from "./model-server/startModelServer.ts";
import { BOOKS_PATH, send } from "./startWithBackend.ts";
import { startWithBooks } from "./startWithBooks.ts";

const TEXT = `Kapitel 1

Der alte Fischer ging früh zum Wasser. Dort lag sein Boot.

Kapitel 2

Es regnete.`;

/**
 * The offsets are looked up in the text, so they follow when it is changed. Each title occurs in
 * it just once: the first begins at 0, the second at 71.
 */
const TOC = ["Kapitel 1", "Kapitel 2"].map((title) => ({ title, level: 1, charOffset: TEXT.indexOf(title) }));

/** Words by which a text that isn't the interface's own shows its language. */
const FOREIGN = {
  de: /(?<!\p{L})(Fischer|alte|ging|früh|Wasser|Dort|sein|Boot|regnete|Kapitel|gehen|gehe|gehst|Präsens)(?!\p{L})/u,
  zh: /聊斋|从前|其他/,
};
/**
 * The main texts are nested in sections and have to be gathered by textsOf, while the values of
 * the desktop texts are taken as they are.
 */
const OWN = [...textsOf(english), ...Object.values(englishDesktop)];

/**
 * Sections are opened until only texts are left: { a: "x", b: { c: "y" } } gives ["x", "y"]. A
 * value must be a text or an object; null would throw.
 */
function textsOf(section: object): string[] {
  return Object.values(section).flatMap((text) => (typeof text === "string" ? text : textsOf(text)));
}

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

/**
 * Each key is a piece of text by which the model server picks the reply. Looking up, conjugating
 * and analyzing get JSON, the question in the chat gets plain words.
 */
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
  // Faults are gathered by screen instead of ending the test at the first one, so a single run
  // names them all.
  const faults: Record<string, string[]> = {};
  /** Waits for the end of all animations, so that nothing is judged halfway. */
  const atRest = async () => {
    // This waits until after the next frame, so that animations set off by the last click have
    // begun and are found by the line below.
    await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve))));
    // An animation that is cancelled rejects its promise, which mustn't stop the audit, so it is
    // enough that each one has settled. One without end would hold this up.
    await page.evaluate(() => Promise.allSettled(document.getAnimations().map((animation) => animation.finished)));
  };
  const inspect = async (name: string) => {
    await atRest();
    // A German word counts as foreign only where no letter touches it, so "alte" isn't found in
    // "kalte". Unlike \b, this also knows letters such as ä and ü.
    const found = [...(await auditPage(page)), ...(await auditSpeech(page, FOREIGN, OWN))];
    found.push(...(await auditHighContrast(page)));
    // Forced colors are switched off again, or the next screen would be judged in them instead of
    // in the theme.
    await page.emulateMedia({ forcedColors: "none" });
    if (found.length > 0) faults[name] = found;
  };
  const open = async (address: string) => {
    await program.load(address);
    // Without this, another section of the same address wouldn't be loaded as a new page.
    await page.reload();
    await page.locator("main").first().waitFor({ state: "attached" });
    await page.waitForLoadState("networkidle");
  };
  await page.emulateMedia({ reducedMotion: "reduce" });
  // The theme is only written to storage here; the reload further down lets the page start with
  // it.
  await page.evaluate((theme) => localStorage.setItem("corvane-theme", theme), theme);
  const bookId = await addCloudBook("Fischer", TEXT, "de", TOC);
  addLocalBook("聊斋志异", "从前有一个人。", {}, "zh");
  // This book gets a word and is then deleted, so the lists are also seen after a book with a
  // saved word has gone.
  const deletedId = await addCloudBook("Gelöscht", "Ein Boot war es.", "de");
  const word = { word: "Boot", baseForm: null, language: "de", page: 1, meaning: "boat", forms: ["Boot"] };
  // What is added replaces the same fields of the word above: the second entry becomes "Wasser"
  // with its own meaning, the third is "Boot" again, in the other book.
  for (const added of [{ bookId }, { bookId, word: "Wasser", meaning: "water" }, { bookId: deletedId }]) {
    await send("POST", backend, "/api/v1/vocabulary", { ...word, ...added }, token);
  }
  await send("DELETE", backend, `${BOOKS_PATH}?id=${deletedId}`, undefined, token);
  const note = { bookId, page: 1, highlightedText: "sein Boot", note: "his boat", title: "", color: "yellow" };
  // The offsets count from the start of the text, and the end isn't included: "sein Boot" has 9
  // characters, from 59 up to 68. In the same way "regnete" goes from 85 to 92. They have to be
  // counted again when the text changes.
  await send("POST", backend, "/api/v1/notes", { ...note, startOffset: 59, endOffset: 68 }, token);
  const other = { ...note, highlightedText: "regnete", note: "it rained", startOffset: 85, endOffset: 92 };
  await send("POST", backend, "/api/v1/notes", other, token);
  const place = { page: 2, anchorText: "Kapitel 2", rawStart: TEXT.indexOf("Kapitel 2") };
  await send("POST", backend, `/api/v1/books/${bookId}/bookmarks`, place, token);
  await page.reload();
  await waitForShelf(program);

  for (const [tab, content] of Object.entries(HOME_TABS)) {
    await program.click(tab);
    // The content of the tab is waited for, as an audit of a tab that is still empty would find
    // little.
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
    // The ID of the book is new in each run, so it is taken out of the name under which faults are
    // reported.
    await inspect(address.replace(bookId, "ID"));
  }
  await open("/review");
  await page.getByTestId("flashcard").first().click();
  await inspect("turned card");
  for (const mode of ["drill", "dictation"]) {
    await program.click(`review-mode-${mode}`);
    await inspect(`review by ${mode}`);
  }
  await open("/settings#ai");
  // The models may be folded away or already in view. The click is made only when they are hidden,
  // since it might fold an open list.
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
    // A panel can be an aside or a dialog, so the button is looked for in both.
    const close = page.locator('aside, [role="dialog"]').getByRole("button", { name: "Close" });
    await close.waitFor();
    await inspect(panel);
    await close.click();
  }
  await page.locator('[data-instance="reader-menu-btn"]').click();
  await program.click("toc-btn");
  await program.click("toc-edit-btn");
  await page.locator('[data-instance="reader-menu-btn"]').click();
  await program.click("toc-btn");
  await page.getByTestId("toc-entry-hide").first().waitFor();
  await inspect("chapters that are edited");
  await program.click("toc-cancel-btn");
  await page.getByTestId("toc-panel").getByRole("button", { name: "Close" }).click();
  await page.locator('[data-instance="reader-menu-btn"]').click();
  await program.click("notes-btn");
  await page.getByTestId("note-share-btn").first().click();
  await inspect("share card");
  await page.keyboard.press("Escape");
  await page.getByTestId("note-edit-btn").first().click();
  await inspect("note that is edited");
  await page.keyboard.press("Escape");
  await page.keyboard.press("Escape");
  await page.locator('[data-instance="search-btn"]').click();
  await page.getByPlaceholder("Search...").fill("Boot");
  await page.getByTestId("search-result-item").first().waitFor();
  await inspect("found words");
  await page.keyboard.press("Escape");
  for (const tool of ["search-btn", "ink-pen-btn"]) {
    await page.locator(`[data-instance="${tool}"]`).click();
    await inspect(tool);
    await page.keyboard.press("Escape");
  }

  // From here on the model server is connected, and the word card, the analysis and the chat get
  // the answers that were registered at the start.
  await connectModels(program, model);
  await page.reload();
  await openBook(program, bookId);
  await page.locator('[data-word="ging"]').click();
  await page.getByTestId("mark-vocab-btn").waitFor();
  await inspect("word card");
  await page.keyboard.press("Escape");
  // Three clicks select the text around the word, whereas a single click opens the card of the
  // word.
  await page.locator('[data-word="alte"]').click({ clickCount: 3 });
  await program.click("analyze-btn");
  await page.getByTestId("analysis-translation").waitFor();
  await inspect("analysis");
  await page.keyboard.press("Escape");
  await page.locator('[data-word="Dort"]').click({ clickCount: 3 });
  await inspect("selection");
  await program.click("note-btn");
  await inspect("new note");
  await page.keyboard.press("Escape");
  await openChat(program);
  await askBook(program, "Warum?");
  await page.getByTestId("chat-message").getByText("Darum.").waitFor();
  await inspect("answer");

  await open(`/read/${bookId}?recall=1`);
  await page.locator("[data-testid^=recall]").first().waitFor();
  await inspect("recall");

  // Without the token nobody is signed in any more, which these last screens are meant for. All
  // screens that need the account have to come before this.
  await page.evaluate(() => localStorage.removeItem("corvane_session_token"));
  for (const address of ["/login", "/register", "/forgot-password", "/reset-password?userId=a&secret=b"]) {
    await open(address);
    await inspect(address.replace(bookId, "ID"));
  }
  // A failure prints the whole record: every screen with faults and what was found on it.
  expect(faults).toEqual({});
  await model.close();
  await backend.close();
});
