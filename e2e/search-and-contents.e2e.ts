/*
 * Drives the running program through what a reader does inside a book: finding a phrase, setting
 * and removing bookmarks, opening the contents and editing them. The tests share one program and
 * its shelf, started once in `beforeAll`, so a test begins with whatever the one before it left
 * open. That is why a test first opens a book of its own, and why those that upload one go back to
 * the shelf and wait for it.
 */
import { beforeAll, expect, test } from "vitest";
import { enlargeText, goToPage, openBook, pageCount, pageNumber, shownText } from "./app/reader.ts";
import { openFromShelf, waitForShelf } from "./app/shelf.ts";
import { upload } from "./app/upload.ts";
import { startWithBooks } from "./startWithBooks.ts";
import { story } from "./story.ts";

/**
 * Assigned in `beforeAll`, so it may be read inside tests and helpers but not while the file is
 * being loaded.
 */
let shelf: Awaited<ReturnType<typeof startWithBooks>>;
beforeAll(async () => {
  shelf = await startWithBooks();
});

const headerButton = (name: string) => shelf.program.page.locator(`[data-instance="${name}"]`);

async function openFromMenu(row: string): Promise<void> {
  await headerButton("reader-menu-btn").click();
  await shelf.program.click(row);
}

test.each([
  [
    "de",
    "Der alte Kapitän ging über die lange Brücke nach Hause und freute sich auf den stillen Abend.",
    "Brücke nach Hause und freute",
  ],
  // Where Japanese words begin is only known with what stands around them.
  ["ja", "年老いた船長は長い橋を渡って家へ帰った。", "橋を渡って家"],
])("a phrase in %s is found, also across a line end, and Enter shows the next page that has it", async (...book) => {
  const [language, passage, phrase] = book;
  const { program } = shelf;
  const { page } = program;
  const text = [story("Ida", 100), passage, story("Otto", 100), passage].join("\n\n");
  // Breaks a line at the last space that has 50 to 60 characters before it. In the German passage
  // that is the space after "und", with 58 characters before it, so the break falls inside the
  // phrase. The Japanese passage has no spaces and stays whole, which the next check makes sure
  // of.
  const wrapped = text.replace(/(.{50,60}) /g, "$1\n");
  expect(wrapped.includes(passage)).toBe(language === "ja");
  await openBook(program, shelf.addLocalBook("wrapped", wrapped, {}, language));
  await pageCount(program);

  const findNext = async () => {
    await page.keyboard.press("Control+f");
    await page.getByTestId("search-input").fill(phrase.toLowerCase());
    const marks = page.getByTestId("search-result-snippet").locator("mark");
    // The phrase is typed in lower case but marked as the book writes it. Waiting for both marks
    // also keeps Enter from being pressed before the results are there.
    await expect.poll(() => marks.allTextContents()).toEqual(Array(2).fill(phrase));
    await page.keyboard.press("Enter");
    await expect.poll(() => shownText(program)).toContain(passage.slice(0, 8));
    const found = await pageNumber(program);
    await page.keyboard.press("Escape");
    return found;
  };
  const found = await findNext();
  expect(found).toBe(await pageCount(program));
  await enlargeText(program, 6);
  // `found` was the number of the last page, so a greater count shows that the book has been laid
  // out anew. Only then is it safe to go by page numbers again.
  await expect.poll(() => pageCount(program)).toBeGreaterThan(found);
  await goToPage(program, 1);
  expect(await findNext()).toBe(await pageCount(program));
});

test("of two pages that begin alike only the one with the bookmark shows it, at any text size", async () => {
  const { program } = shelf;
  const { page } = program;
  const chapter = "Chapter\n\nIt was raining again, and nobody spoke a word.\n\n";
  await openBook(program, shelf.addLocalBook("alike", chapter.repeat(3)));
  const isMarked = async () => (await headerButton("add-bookmark-btn").getAttribute("title")) === "Remove bookmark";
  // Turns to every page in order and notes whether the header shows a bookmark there. It leaves
  // the reader on the last page, so the later jump to page 2 from the bookmark list is a real one.
  const marked = async () => {
    const states: boolean[] = [];
    for (let number = 1; number <= (await pageCount(program)); number += 1) {
      await goToPage(program, number);
      states.push(await isMarked());
    }
    return states;
  };
  await goToPage(program, 2);
  // The second click of the pair must not undo the first: the label field still has to come up and
  // take the name. Further down, the same double click removes the bookmark and must not ask for a
  // new one.
  await headerButton("add-bookmark-btn").dblclick({ delay: 60 });
  await page.getByTestId("bookmark-label-input").fill("Regen");
  await page.keyboard.press("Enter");
  await expect.poll(isMarked).toBe(true);
  expect(await marked()).toEqual([false, true, false]);
  await enlargeText(program, 4);
  expect(await marked()).toEqual([false, true, false]);

  await openFromMenu("bookmarks-btn");
  await page.getByTestId("bookmark-list").getByText("Regen").click();
  await expect.poll(() => pageNumber(program)).toBe(2);
  await headerButton("add-bookmark-btn").dblclick({ delay: 60 });
  await expect.poll(isMarked).toBe(false);
  expect(await page.getByTestId("bookmark-dialog").count()).toBe(0);

  // A key that is held down neither saves the bookmark that it asks for, nor takes it away again.
  await headerButton("add-bookmark-btn").focus();
  // Calling `down` again for a key that is not yet up sends a repeat, as a held key does. The
  // label field is awaited first so that the repeats reach it.
  await page.keyboard.down("Enter");
  await page.getByTestId("bookmark-label-input").waitFor();
  for (let repeats = 0; repeats < 3; repeats += 1) await page.keyboard.down("Enter");
  await page.keyboard.up("Enter");
  await page.keyboard.type("Wind");
  expect(await page.getByTestId("bookmark-label-input").inputValue()).toBe("Wind");
});

test("the contents of a book with hundreds of chapters open at the one being read", async () => {
  const { program } = shelf;
  const { page } = program;
  await program.goTo("/");
  await waitForShelf(program);
  const rain = "It was raining again, and the old man who lived by the sea was waiting for his daughter. ".repeat(4);
  const chapters = Array.from({ length: 300 }, (_, at) => `Chapter ${at + 1}\n\n${rain}`);
  await upload(program, "bible.txt", chapters.join("\n\n"));
  await openFromShelf(program, "bible");
  await goToPage(program, (await pageCount(program)) - 100);
  await openFromMenu("toc-btn");
  const read = page.locator('[data-testid="toc-entry"][data-active]');
  await expect.poll(() => page.getByTestId("toc-entry").count()).toBe(300);
  // An entry can be in the document and still be scrolled out of the list. So the test asks what
  // is drawn at the height of the row's middle, 100 pixels from the right edge of the window;
  // anything but the row itself, or nothing, counts as out of sight.
  const isInSight = () =>
    read.evaluate((row) => {
      const { top, bottom } = row.getBoundingClientRect();
      return (
        document.elementFromPoint(innerWidth - 100, (top + bottom) / 2)?.closest('[data-testid="toc-entry"]') === row
      );
    });
  await expect.poll(isInSight).toBe(true);
  await page.keyboard.press("Escape");
});

test("one chapter added and a detected one hidden: the list shows exactly that, also after a restart", async () => {
  const { program } = shelf;
  await program.goTo("/");
  await waitForShelf(program);
  await upload(program, "chapters.txt", story("Ida", 240));
  await openFromShelf(program, "chapters");
  await pageCount(program);
  const chapters = () => program.page.getByTestId("toc-entry-title").allTextContents();

  await openFromMenu("toc-btn");
  await expect.poll(chapters).toEqual(["Chapter 1", "Chapter 2", "Chapter 3", "Chapter 4"]);
  await program.click("toc-edit-btn");
  await program.page.getByTestId("toc-mark-prompt").waitFor();
  // The full stop keeps "number 7." from also matching 70 or 71. The sentence stands in the first
  // chapter, so the new entry comes second in the list.
  await program.page.locator(".reader-content").getByText("number 7.").dblclick();
  await program.click("toc-add-confirm");
  await openFromMenu("toc-btn");
  await program.click("toc-entry-rename");
  await program.page.keyboard.type("Ankunft");
  await program.page.keyboard.press("Enter");
  // The list now reads Chapter 1, Ankunft, Chapter 2, and so on. The second hide button belongs to
  // Chapter 2, as the expected titles show: the added entry is not counted among these buttons.
  await program.page.getByTestId("toc-entry-hide").nth(1).click();
  await program.click("toc-save-btn");
  const saved = ["Chapter 1", "Ankunft", "Chapter 3", "Chapter 4"];
  await expect.poll(chapters).toEqual(saved);

  await program.restart();
  await waitForShelf(program);
  await openFromShelf(program, "chapters");
  await pageCount(program);
  await openFromMenu("toc-btn");
  await expect.poll(chapters).toEqual(saved);
});
