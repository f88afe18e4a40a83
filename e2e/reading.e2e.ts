/*
 * Opens generated books in the running program and compares what the page shows with the text that
 * was put in. The tests share one program, started before the first of them, so books and window
 * size carry over from one test to the next, and each test opens books of its own. The usual path
 * is to add a book, open it, wait for its page count, turn pages and read the shown text back.
 * Whatever the program does in its own time, such as storing a place or laying out again, is
 * polled for instead of being read once.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { beforeAll, expect, test } from "vitest";
import {
  enlargeText,
  goToPage,
  openBook,
  pageCount,
  pageNumber,
  shownText,
  storedPlace,
  turnPage,
} from "./app/reader.ts";
import { waitForShelf } from "./app/shelf.ts";
import { startWithBooks } from "./startWithBooks.ts";
import { story } from "./story.ts";

/**
 * Page ends and line ends may change the white space, so texts are compared without it: "a b\n c"
 * and "ab c" both become "abc".
 */
const withoutSpaces = (text: string) => text.replace(/\s+/g, "");

/**
 * This is filled by beforeAll, so it may be read only inside a test; while the tests are being
 * declared it is still undefined.
 */
let shelf: Awaited<ReturnType<typeof startWithBooks>>;
beforeAll(async () => {
  shelf = await startWithBooks();
});

// The text of the pages is joined in order and must give the book again. A sentence that is lost
// between two pages, or shown on both, makes the joined text differ.
test.each([
  [1280, 800, 0],
  [800, 600, 0],
  [1000, 700, 8],
])("in a window of %i × %i, with text %i px larger, the pages hold the whole book", async (width, height, larger) => {
  const { program } = shelf;
  const { page } = program;
  const text = story("Ida", 200);
  await page.setViewportSize({ width, height });
  await openBook(program, shelf.addLocalBook(`whole-${width}`, text));
  await pageCount(program);
  await enlargeText(program, larger);

  // The count is taken again because larger text can spread the book over more pages, and the loop
  // below must end at the real last page.
  const count = await pageCount(program);
  await goToPage(program, 1);
  let read = "";
  for (let number = 1; number <= count; number += 1) {
    read += await shownText(program);
    // This is the height of what doesn't fit on the sheet. With 620 px of content on a sheet of
    // 600 px, 20 px would be hidden, so only 0 will do.
    const hidden = await page.getByTestId("reader-page").evaluate((sheet) => sheet.scrollHeight - sheet.clientHeight);
    expect(hidden, `page ${number}`).toBe(0);
    // A book of 5 pages takes 4 turns; after the last page there is nothing to turn to.
    if (number < count) await turnPage(program);
  }
  expect(withoutSpaces(read)).toBe(withoutSpaces(text));
});

test.each(["cloud", "local"])("a %s book opens on the page that was turned to just before the end", async (store) => {
  const { program } = shelf;
  const size = { width: 1280, height: 800 };
  await program.page.setViewportSize(size);
  const text = story("Otto", 300);
  const id = store === "cloud" ? await shelf.addCloudBook("kept", text) : shelf.addLocalBook("kept", text);
  await openBook(program, id);
  await pageCount(program);
  // The place is stored some time after the turn, so this polls until the stored text is found in
  // what the page shows. It returns the shown text, by which the page is recognized after the
  // restart.
  const placeIsStored = async () => {
    const shown = await shownText(program);
    await expect.poll(() => shown.includes(storedPlace(program, id))).toBe(true);
    return shown;
  };
  for (let turns = 0; turns < 4; turns += 1) await turnPage(program, "PageDown");
  // Without this, the stored place could be one from the way to this page.
  await placeIsStored();
  // The step back makes the last page differ from the furthest one. A program that stored only the
  // furthest page would open one page too late.
  await turnPage(program, "PageUp");
  const left = await placeIsStored();

  await program.restart();
  // The size is set again because it decides where pages break; at another size the same place
  // would show other text. The page is taken from program anew, not from a variable filled before
  // the restart.
  await program.page.setViewportSize(size);
  await program.load(`/read/${id}`);
  // The whole text of the page is compared, so the page must also begin and end where it did.
  await expect.poll(() => shownText(program)).toBe(left);
});

test("a sentence taller than the page is read to its end before the page turns", async () => {
  const { program } = shelf;
  const { page } = program;
  await page.setViewportSize({ width: 800, height: 600 });
  // The repeated part has 15 characters, so the first sentence runs to more than 3750 without a
  // full stop. It gets page 1 to itself and has to be scrolled; the short sentence after it is
  // page 2.
  const text = `${"and on it went ".repeat(250)}to the end. Then came another.`;
  await openBook(program, shelf.addLocalBook("endless", text));
  expect(await pageCount(program)).toBe(2);
  // Up to 9 px may be left below for the end to count as reached. With a content height of 1500, a
  // sheet of 500 and a scroll position of 995, 5 px are left, which is the end.
  const place = () =>
    page.getByTestId("reader-page").evaluate((sheet) => {
      const isAtEnd = sheet.scrollHeight - sheet.clientHeight - sheet.scrollTop < 10;
      return { top: sheet.scrollTop, isAtEnd, step: sheet.clientHeight };
    });

  let seen = await place();
  // Each key press must move the text on, but by less than the height of the sheet, so that no
  // line is skipped. On a sheet of 500 px, a step of 450 passes and one of 500 fails. As a press
  // that moves nothing fails too, the loop can't run for ever.
  while (!seen.isAtEnd) {
    await page.keyboard.press("ArrowRight");
    const next = await place();
    expect(next.top).toBeGreaterThan(seen.top);
    expect(next.top - seen.top).toBeLessThan(seen.step);
    seen = next;
  }
  // Scrolling within the sentence doesn't count as turning, so the page number is still 1 at its
  // end.
  expect(await pageNumber(program)).toBe(1);
  await turnPage(program);
  expect(await shownText(program)).toBe("Then came another.");
  // Turning back must lead to the end of the long sentence, where the reader left it, not to its
  // beginning.
  await turnPage(program, "ArrowLeft");
  await expect.poll(async () => (await place()).isAtEnd).toBe(true);
});

test("the sentence at the top of the page stays on screen when the window changes", async () => {
  const { program } = shelf;
  const { page } = program;
  await page.setViewportSize({ width: 1280, height: 800 });
  await openBook(program, shelf.addLocalBook("resized", story("Emma", 900)));
  // The pages are turned while the book is still being laid out.
  for (let turns = 0; turns < 6; turns += 1) await turnPage(program);
  // The first whole sentence on the page is taken: from the name to the nearest number with a full
  // stop. In "on 11. Emma went on 12. Emma went on 13." that is "Emma went on 12.", and the rest
  // of a sentence from the page before is passed over.
  const top = /Emma.*?\d+\./.exec(await shownText(program))?.[0];
  let count = await pageCount(program);
  for (const [width, height] of [
    [820, 600],
    [1500, 1000],
    [900, 640],
  ] as const) {
    await page.setViewportSize({ width, height });
    // A changed count shows that the new layout is there. Each size must therefore give another
    // number of pages than the size before it, or this would wait in vain.
    await expect.poll(() => pageCount(program)).not.toBe(count);
    count = await pageCount(program);
    expect(await shownText(program), `${width} × ${height}`).toContain(top);
  }
});

test("a panel beside the page hides nothing of its lines, which stay as they were", async () => {
  const { program } = shelf;
  const { page } = program;
  for (const width of [1024, 1280]) {
    await page.setViewportSize({ width, height: 720 });
    // The book is opened at this width, so that no layout for another one is still to come.
    await openBook(program, shelf.addLocalBook(`beside-${width}`, story("Paul", 200)));
    const count = await pageCount(program);
    const text = page.locator(".reader-content");
    // Both are taken before the panel opens, as the measure for what comes after.
    const [before, shown] = [await text.boundingBox(), await shownText(program)];
    await page.keyboard.press("Control+f");
    await page.locator(".el-search-mount").waitFor();
    // A new layout would begin after a moment.
    await sleep(400);
    // The right edge of the text minus the left edge of the panel. Text from 100 with a width of
    // 500 ends at 600; a panel that begins at 640 gives -40, which is a gap, while a positive
    // number means covered text.
    const overlap = async () => {
      const [panel, beside] = [await page.locator(".el-search-mount").boundingBox(), await text.boundingBox()];
      return (beside?.x ?? 0) + (beside?.width ?? 0) - (panel?.x ?? 0);
    };
    await expect.poll(overlap, { message: `${width}` }).toBeLessThan(0);
    // Only width and height are compared. The text may move aside for the panel, but at another
    // width its lines would break differently.
    expect(await text.boundingBox()).toMatchObject({ width: before?.width, height: before?.height });
    expect([await pageCount(program), await shownText(program)]).toEqual([count, shown]);
    await page.keyboard.press("Escape");
  }
});

test("of two books opened in quick succession, the second is shown", async () => {
  const { program } = shelf;
  const names = ["Karl", "Lina"];
  const ids = names.map((name) => shelf.addLocalBook(name, story(name, 400)));
  // Even rounds open Karl and then Lina, odd rounds the reverse. So the book that has to win is
  // never the one that the round before left on screen.
  for (let round = 0; round < 20; round += 1) {
    await program.goTo(`/read/${ids[round % 2]}`);
    // The pause grows from 0 to 152 ms, so that the second book interrupts the first at a
    // different stage of loading in each round.
    await sleep(round * 8);
    await program.goTo(`/read/${ids[1 - (round % 2)]}`);
    const second = `${names[1 - (round % 2)]} went on`;
    // The book of the last round may still be on screen.
    await expect.poll(() => shownText(program), { message: `round ${round}` }).toContain(second);
    await pageCount(program);
    // The text is read once more after the count, in case the first book arrives late and replaces
    // the second.
    expect(await shownText(program), `round ${round}`).toContain(second);
  }
});

test("pages curl under a finger and by themselves", async () => {
  const { program } = shelf;
  const { page } = program;
  const pageTurn = { l: "flip", m: "flip", s: "flip" } as const;
  await page.setViewportSize({ width: 1000, height: 700 });
  await openBook(program, shelf.addLocalBook("curled", story("Nora", 100), { pageTurn }));
  await pageCount(program);
  const layFlat = () => expect.poll(() => page.getByTestId("page-curl").count()).toBe(0);
  const touches = await page.context().newCDPSession(page);
  // The first number is where the finger goes down, the others are where it moves to, all at the
  // same height. The checks in the middle need the finger still on the page, so it is lifted only
  // after them.
  const drag = async (...way: number[]) => {
    const send = (type: "touchStart" | "touchMove" | "touchEnd", ...x: number[]) =>
      touches.send("Input.dispatchTouchEvent", { type, touchPoints: x.map((x) => ({ x, y: 500 })) });
    // Each number becomes one touch point. The end of a touch is sent without any, as the protocol
    // demands for a lifted finger.
    await send("touchStart", way[0]!);
    for (const x of way.slice(1)) {
      await send("touchMove", x);
      await sleep(50);
    }
    // The curling page lies exactly on the page that is read.
    const places = ["[data-curl-host]", ".page-curl > :last-child"].map((part) => page.locator(part).boundingBox());
    const [sheet, book] = await Promise.all(places);
    expect(book).toEqual(sheet);
    // The page is bent where the finger holds it.
    await page.locator('.page-curl [style*="polygon"]').first().waitFor();
    await send("touchEnd");
    await layFlat();
  };

  // The watch for the curl starts together with the turn. Begun afterwards, it could miss a curl
  // that has already come and gone.
  await Promise.all([program.glimpse('[data-testid="page-curl"]'), turnPage(program)]);
  await layFlat();
  // The finger takes the page by a word, which is gone as soon as the page turns.
  await drag(620, 590, 400, 200);
  expect(await pageNumber(program)).toBe(3);
  // The finger moves only 150 px here, against 420 px before, so the page falls back and the
  // number stays 3.
  await drag(950, 930, 800);
  expect(await pageNumber(program)).toBe(3);
  await drag(60, 100, 400, 900);
  expect(await pageNumber(program)).toBe(2);
  await Promise.all([program.glimpse('[data-testid="page-curl"]'), turnPage(program, "PageUp")]);
  await layFlat();

  // Nothing is drawn any more when the page lies flat.
  const drawings = await page.evaluate(async () => {
    // Requests for a frame are counted by a function put in place of the browser's own. The three
    // frames waited for go through the saved original, so they don't count themselves, and the
    // original is put back at the end.
    const draw = requestAnimationFrame;
    let asked = 0;
    globalThis.requestAnimationFrame = (callback) => {
      asked += 1;
      return draw(callback);
    };
    for (let frame = 0; frame < 3; frame += 1) await new Promise(draw);
    globalThis.requestAnimationFrame = draw;
    return asked;
  });
  expect(drawings).toBe(0);
});

test("in a narrow window, a sheet changes the text size and the theme", async () => {
  const { program } = shelf;
  const { page } = program;
  await page.setViewportSize({ width: 480, height: 700 });
  await openBook(program, shelf.addLocalBook("narrow", story("Paul", 40)));
  await page.locator('[data-instance="reader-display-btn"]').click();
  await program.click("theme-chip-dark");
  await enlargeText(program);
  await program.click("reader-display-done");
  expect(await page.getByTestId("reader").getAttribute("data-paper")).toBe("night");
  // The computed style is read, so the new size has to reach the text itself and not just the
  // setting.
  await expect
    .poll(() => page.locator(".reader-content").evaluate((text) => getComputedStyle(text).fontSize))
    .toBe("21px");
});

test("the book read last is drawn once when it is opened again, and its lists are asked for once", async () => {
  const { program, backend, addCloudBook } = shelf;
  const bookId = await addCloudBook("Ida", story("Ida", 100));
  await openBook(program, bookId);
  await pageCount(program);
  await program.goTo("/");
  await waitForShelf(program);
  // The record of requests is emptied, so that those of the first opening aren't counted with
  // those of the second.
  backend.control!.requests.length = 0;
  await program.page.evaluate(() => {
    // After each change to the document, the reader elements found are put in a set, which keeps
    // each element once. A reader that is thrown away and built again is a new element and makes
    // the size 2. The set lives in the page and would be lost if the page were loaded anew.
    const readers = new Set<Element>();
    Object.assign(globalThis, { readers });
    new MutationObserver(() => {
      for (const reader of document.querySelectorAll('[data-testid="reader"]')) readers.add(reader);
    }).observe(document.body, { childList: true, subtree: true });
  });
  await openBook(program, bookId);
  await pageCount(program);
  const lists = () =>
    backend.control!.requests.map(({ path }) => path).filter((path) => /notes|bookmarks|vocabulary/.test(path));
  // Notes, bookmarks and vocabulary make three requests; if one of them were asked for twice,
  // there would be four.
  await expect.poll(lists).toHaveLength(3);
  expect(await program.page.evaluate(() => (globalThis as unknown as { readers: Set<Element> }).readers.size)).toBe(1);
});
