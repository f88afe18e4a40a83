import type { Locator } from "playwright-core";
import type { Program } from "../driver.ts";
import { waitForText } from "./reader.ts";

/** Home is drawn, with or without books: it is known who is signed in. */
export async function waitForShelf({ page }: Program): Promise<void> {
  await page.getByTestId("book-shelf").waitFor();
}

/** The cards on this page of the shelf. */
export const cards = ({ page }: Program): Locator => page.locator("[data-book-id]");

export const shownTitles = ({ page }: Program): Promise<string[]> =>
  page.getByTestId("book-card-title").allTextContents();

export const shownIds = (program: Program): Promise<string[]> =>
  cards(program).evaluateAll((all) => all.map((card) => card.getAttribute("data-book-id") ?? ""));

/** Clicks the book's card and waits for its text. */
export async function openFromShelf(program: Program, title: string): Promise<void> {
  await cards(program)
    .filter({ has: program.page.getByText(title, { exact: true }) })
    .click();
  await waitForText(program);
}
