import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { beforeAll, expect, test } from "vitest";
import { startWithBooks } from "./startWithBooks.ts";

/** Every sentence has a number, so a text tells where it stands. */
function story(name: string, sentences: number): string {
  let text = "";
  for (let number = 1; number <= sentences; number += 1) {
    if (number % 60 === 1) text += `${number > 1 ? "\n\n" : ""}Chapter ${Math.ceil(number / 60)}\n\n`;
    else text += number % 7 === 0 ? "\n\n" : " ";
    text += `${name} went on${", and on".repeat(number % 5)} at number ${number}.`;
  }
  return text;
}

const withoutSpaces = (text: string) => text.replace(/\s+/g, "");

let shelf: Awaited<ReturnType<typeof startWithBooks>>;
beforeAll(async () => {
  shelf = await startWithBooks();
});

const shownText = (page: Page) => page.locator(".reader-content").textContent();
const indicator = (page: Page) => page.getByTestId("page-indicator").textContent();

/** Waits until all pages are laid out and gives their number. */
async function pageCount(page: Page): Promise<number> {
  await expect.poll(() => indicator(page)).toMatch(/^\d+ \/ \d+$/);
  return Number((await indicator(page))?.split(" / ")[1]);
}

async function goToPage(page: Page, number: number): Promise<void> {
  await page.getByTestId("page-indicator").click();
  await page.getByTestId("page-input").fill(String(number));
  await page.keyboard.press("Enter");
  await expect.poll(() => indicator(page)).toMatch(new RegExp(`^${number} /`));
}

async function turn(page: Page, key: string): Promise<void> {
  const before = await indicator(page);
  await page.keyboard.press(key);
  await expect.poll(() => indicator(page), { interval: 5 }).not.toBe(before);
}

test.each([
  [1280, 800, 0],
  [800, 600, 0],
  [1000, 700, 8],
])("in a window of %i × %i, with text %i px larger, the pages hold the whole book", async (width, height, larger) => {
  const { page } = shelf.program;
  const text = story("Ida", 200);
  await page.setViewportSize({ width, height });
  await shelf.goTo(`/read/${shelf.addLocalBook(`whole-${width}`, text)}`);
  await pageCount(page);
  for (let step = 0; step < larger; step += 1) await page.locator('[data-instance="font-slider-increase"]').click();

  const count = await pageCount(page);
  await goToPage(page, 1);
  let read = "";
  for (let number = 1; number <= count; number += 1) {
    read += await shownText(page);
    const hidden = await page.getByTestId("reader-page").evaluate((sheet) => sheet.scrollHeight - sheet.clientHeight);
    expect(hidden, `page ${number}`).toBe(0);
    if (number < count) await turn(page, "ArrowRight");
  }
  expect(withoutSpaces(read)).toBe(withoutSpaces(text));
});

test.each(["cloud", "local"])("a %s book opens on the page that was turned to just before the end", async (store) => {
  const { program } = shelf;
  const size = { width: 1280, height: 800 };
  await program.page.setViewportSize(size);
  const text = story("Otto", 300);
  const id = store === "cloud" ? await shelf.addCloudBook("kept", text) : shelf.addLocalBook("kept", text);
  await shelf.goTo(`/read/${id}`);
  await pageCount(program.page);
  for (let turns = 0; turns < 4; turns += 1) await turn(program.page, "PageDown");
  await turn(program.page, "PageUp");
  const left = await shownText(program.page);
  await sleep(100);

  await program.restart();
  await program.page.setViewportSize(size);
  await program.page.goto(new URL(`/read/${id}`, program.page.url()).href);
  await expect.poll(() => shownText(program.page)).toBe(left);
});

test("the sentence at the top of the page stays on screen when the window changes", async () => {
  const { page } = shelf.program;
  await page.setViewportSize({ width: 1280, height: 800 });
  await shelf.goTo(`/read/${shelf.addLocalBook("resized", story("Emma", 900))}`);
  // While the book is still being laid out.
  for (let turns = 0; turns < 6; turns += 1) await turn(page, "ArrowRight");
  const top = /Emma.*?\d+\./.exec((await shownText(page)) ?? "")?.[0];
  for (const [width, height] of [
    [820, 600],
    [1500, 1000],
    [900, 640],
  ] as const) {
    await page.setViewportSize({ width, height });
    await sleep(400);
    await pageCount(page);
    expect(await shownText(page), `${width} × ${height}`).toContain(top);
  }
});

test("of two books opened in quick succession, the second is shown", async () => {
  const { page } = shelf.program;
  const names = ["Karl", "Lina"];
  const ids = names.map((name) => shelf.addLocalBook(name, story(name, 400)));
  for (let round = 0; round < 20; round += 1) {
    await shelf.goTo(`/read/${ids[round % 2]}`);
    await sleep(round * 8);
    await shelf.goTo(`/read/${ids[1 - (round % 2)]}`);
    await pageCount(page);
    expect(await shownText(page), `round ${round}`).toContain(`${names[1 - (round % 2)]} went on`);
  }
});

test("pages curl under a finger and by themselves", async () => {
  const { page } = shelf.program;
  const pageTurn = { l: "flip", m: "flip", s: "flip" } as const;
  await page.setViewportSize({ width: 1000, height: 700 });
  await shelf.goTo(`/read/${shelf.addLocalBook("curled", story("Nora", 100), { pageTurn })}`);
  await pageCount(page);
  const layFlat = () => expect.poll(() => page.getByTestId("page-curl").count()).toBe(0);
  const touches = await page.context().newCDPSession(page);
  const drag = async (...way: number[]) => {
    const send = (type: "touchStart" | "touchMove" | "touchEnd", ...x: number[]) =>
      touches.send("Input.dispatchTouchEvent", { type, touchPoints: x.map((x) => ({ x, y: 500 })) });
    await send("touchStart", way[0]!);
    for (const x of way.slice(1)) {
      await send("touchMove", x);
      await sleep(50);
    }
    await send("touchEnd");
    await layFlat();
  };

  await turn(page, "ArrowRight");
  expect(await page.getByTestId("page-curl").count()).toBe(1);
  await layFlat();
  await drag(950, 930, 600, 200);
  expect(await indicator(page)).toMatch(/^3 /);
  await drag(950, 930, 800);
  expect(await indicator(page)).toMatch(/^3 /);
  await drag(60, 100, 400, 900);
  expect(await indicator(page)).toMatch(/^2 /);
});

test("in a narrow window, a sheet changes the text size and the theme", async () => {
  const { program } = shelf;
  const { page } = program;
  await page.setViewportSize({ width: 480, height: 700 });
  await shelf.goTo(`/read/${shelf.addLocalBook("narrow", story("Paul", 40))}`);
  await page.locator(".reader-content").waitFor();
  await page.locator('[data-instance="reader-display-btn"]').click();
  await program.click("theme-chip-dark");
  await page.locator('[data-instance="font-slider-increase"]').click();
  await program.click("reader-display-done");
  expect(await page.getByTestId("reader").getAttribute("data-paper")).toBe("night");
  await expect
    .poll(() => page.locator(".reader-content").evaluate((text) => getComputedStyle(text).fontSize))
    .toBe("21px");
});
