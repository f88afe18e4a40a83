import type { Program } from "../driver.ts";

/** Opens a book from any screen and waits for its text. */
export async function openBook(program: Program, bookId: string): Promise<void> {
  const address = `/read/${encodeURIComponent(bookId)}`;
  const isOpen = new URL(program.page.url()).pathname === address;
  const others = isOpen ? [] : await program.page.getByTestId("reader").elementHandles();
  await program.goTo(address);
  for (const other of others) await program.page.waitForFunction((reader) => !reader.isConnected, other);
  await waitForText(program);
}

export async function waitForText({ page }: Program): Promise<void> {
  await page.locator(".reader-content").filter({ hasText: /\S/ }).waitFor();
}

/** The text of the page that is shown. */
export async function shownText({ page }: Program): Promise<string> {
  // A sign without width stands for each blank that isn't seen.
  return ((await page.locator(".reader-content").textContent()) ?? "").replaceAll("\u200C", "");
}

/** What the sentence at the reader's place in the book begins with, as far as the place is stored. */
export function storedPlace(program: Program, bookId: string): string {
  const place = program.database().prepare("SELECT progress_anchor_text FROM hybrid_books WHERE id = ?").pluck();
  return String(place.get(bookId));
}

export async function pageNumber(program: Program): Promise<number> {
  const known = indicator(program).filter({ hasText: /^\d/ });
  return Number.parseInt((await known.textContent()) ?? "", 10);
}

/** Waits until the whole book is laid out. */
export async function pageCount(program: Program): Promise<number> {
  const whole = indicator(program).filter({ hasText: /^\d+ \/ \d+$/ });
  return Number((await whole.textContent())?.split(" / ")[1]);
}

/** Turns one page on, or back with another key, and waits for it. */
export async function turnPage(
  program: Program,
  key: "ArrowRight" | "ArrowLeft" | "PageDown" | "PageUp" = "ArrowRight",
): Promise<void> {
  const before = await pageNumber(program);
  await program.page.keyboard.press(key);
  await indicator(program)
    .filter({ hasNotText: new RegExp(`^${before} /`) })
    .waitFor();
}

export async function goToPage(program: Program, number: number): Promise<void> {
  await indicator(program).click();
  await program.page.locator(".page-jump-input").fill(String(number));
  await program.page.keyboard.press("Enter");
  await indicator(program)
    .filter({ hasText: new RegExp(`^${number} /`) })
    .waitFor();
}

export async function enlargeText({ page }: Program, steps = 1): Promise<void> {
  for (let step = 0; step < steps; step += 1) await page.locator('[data-instance="font-slider-increase"]').click();
}

const indicator = ({ page }: Program) => page.getByTestId("page-indicator");
