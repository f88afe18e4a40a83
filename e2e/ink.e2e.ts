import { expect, test } from "vitest";
import { drawAlong, drawAround, drawStroke, shownMarks, takeUpPen } from "./app/ink.ts";
import { enlargeText, openBook, pageCount, pageNumber } from "./app/reader.ts";
import { addWords } from "./app/vocabulary.ts";
import type { Program } from "./driver.ts";
import { startWithBooks } from "./startWithBooks.ts";
import { story } from "./story.ts";

const TEXT = `Kapitel 1

Der alte Fischer ging früh zum Wasser und sah lange hinaus. Niemand wusste, warum er jeden Morgen kam.

Am Abend saß er am Feuer und flickte die Netze, bis der Wind sich legte.`;

const MARKS = { underline: "früh zum", circle: "Morgen", highlight: "Feuer und flickte" };

const storedIds = (program: Program) =>
  program.database().prepare("SELECT id FROM hybrid_ink WHERE deleted = 0 ORDER BY id").pluck().all();

async function drawMarks(program: Program): Promise<void> {
  await takeUpPen(program);
  await drawAlong(program, "früh", "zum", "under");
  await drawAround(program, "Morgen");
  await takeUpPen(program, "highlighter");
  await drawAlong(program, "Feuer", "flickte", "through");
  await program.click("ink-bar-done");
  await expect.poll(() => shownMarks(program)).toEqual(MARKS);
}

test("marks stay on their words, whatever becomes of the page, and come back after a deletion", async () => {
  const { program, addLocalBook, backend } = await startWithBooks();
  const { page } = program;
  const bookId = addLocalBook("Fischer", TEXT, {}, "de");
  await openBook(program, bookId);
  await drawMarks(program);
  await expect.poll(() => storedIds(program)).toHaveLength(3);
  const ids = storedIds(program);

  await page.keyboard.press("Control+f");
  await page.locator(".el-search-mount").waitFor();
  await expect.poll(() => shownMarks(program)).toEqual(MARKS);
  await page.keyboard.press("Escape");

  await page.setViewportSize({ width: 800, height: 600 });
  await expect.poll(() => shownMarks(program)).toEqual(MARKS);
  await enlargeText(program, 3);
  await pageCount(program);
  await expect.poll(() => shownMarks(program)).toEqual(MARKS);

  await page.getByTestId("ink-mark-hit").first().click();
  await program.click("ink-delete");
  await expect.poll(() => storedIds(program)).toHaveLength(2);
  await program.click("ink-undo");
  await expect.poll(() => storedIds(program)).toEqual(ids);

  await program.restart();
  await openBook(program, bookId);
  await expect.poll(() => shownMarks(program)).toEqual(MARKS);

  // The chapter's heading ends right before its first word, which begins with an initial.
  await program.page.locator('[data-mark="underline"] .ink-mark-hit').click();
  for (let word = 0; word < 4; word += 1) await program.page.keyboard.press("Alt+Shift+ArrowLeft");
  await expect.poll(() => shownMarks(program)).toMatchObject({ underline: "Der alte Fischer ging früh zum" });

  await backend.close();
});

test("recall covers circles, highlights and the words that are due, and takes answers in any case", async () => {
  const { program, addLocalBook, backend } = await startWithBooks();
  const { page } = program;
  const bookId = addLocalBook("Fischer", TEXT, {}, "de");
  addWords(program, bookId, { Wasser: "2020-01-01T00:00:00Z", Wind: "2999-01-01T00:00:00Z" });
  await openBook(program, bookId);
  await drawMarks(program);

  await program.goTo(`/read/${bookId}?recall=1`);
  await page.getByTestId("recall-bar").waitFor();
  const covered = () => page.getByTestId("ink-mark-cover").evaluateAll((all) => all.map((cover) => cover.dataset.mark));
  await expect.poll(async () => (await covered()).sort()).toEqual(["circle", "highlight", "vocab"]);
  await page.locator('[data-testid="ink-mark-cover"][data-mark="circle"]').click();
  await page.keyboard.type("MORGEN");
  await page.keyboard.press("Enter");
  await program.click("recall-toast-check");
  await expect.poll(() => page.getByTestId("recall-bar").textContent()).toContain("1 of 1 exact");

  await page.getByTestId("recall-bar").getByTitle("Leave recall").click();
  await page.reload();
  await expect.poll(() => shownMarks(program)).toEqual(MARKS);
  expect(await page.getByTestId("recall-bar").count()).toBe(0);
  await backend.close();
});

test("an answer can be written by hand, and is checked as it stands", async () => {
  const { program, addLocalBook, backend } = await startWithBooks();
  const { page } = program;
  const bookId = addLocalBook("Hill", "The old man went up the hill and slept there until the sun came back.");
  await openBook(program, bookId);
  await takeUpPen(program);
  await drawAround(program, "hill");
  await program.click("ink-bar-done");
  await program.goTo(`/read/${bookId}?recall=1`);
  await program.click("ink-mark-cover");
  await program.click("recall-answer-mode-write");

  // The sheet moves into its place. Unlike a real click, this only waits for the end of that.
  await page.getByTestId("recall-answer-sheet").click({ trial: true });
  const sheet = await page.getByTestId("recall-answer-sheet").boundingBox();
  const draw = (...points: [number, number][]) =>
    drawStroke(
      program,
      points.map(([x, y]) => [(sheet?.x ?? 0) + x, (sheet?.y ?? 0) + y]),
    );
  // HILL
  await draw([20, 10], [20, 44]);
  await draw([38, 10], [38, 44]);
  await draw([20, 27], [38, 27]);
  await draw([52, 10], [52, 44]);
  await draw([66, 10], [66, 44], [82, 44]);
  await draw([94, 10], [94, 44], [110, 44]);
  await program.click("recall-answer-save");
  await page.getByTestId("recall-toast-check").click();
  await expect.poll(() => page.getByTestId("recall-bar").textContent()).toContain("1 of 1 exact");
  await backend.close();
});

test("while the pen is up, pointers draw and nothing turns the page", async () => {
  const { program, addLocalBook, backend } = await startWithBooks();
  const { page } = program;
  await openBook(program, addLocalBook("Story", story("Ida", 300)));
  const cdp = await page.context().newCDPSession(page);
  const swipe = async () => {
    const at = (x: number) => [{ x, y: 300 }];
    await cdp.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints: at(600) });
    for (const x of [500, 400, 300])
      await cdp.send("Input.dispatchTouchEvent", { type: "touchMove", touchPoints: at(x) });
    await cdp.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
  };
  const marks = page.getByTestId("ink-mark");

  await takeUpPen(program);
  await swipe();
  await expect.poll(() => marks.count()).toBe(1);
  for (const key of ["ArrowRight", "PageDown", "Alt+ArrowRight"]) await page.keyboard.press(key);
  await page.waitForTimeout(300);
  expect(await pageNumber(program)).toBe(1);

  await program.click("ink-bar-done");
  await swipe();
  await expect.poll(() => pageNumber(program)).toBe(2);
  await expect.poll(() => marks.count()).toBe(0);
  await backend.close();
});
