/*
 * Checks how the reader behaves when the backend answers slowly or not at all. Both tests put a
 * book on the backend past the program, let the shelf load at normal speed and only then hold up
 * the answers, so that the opening of the book is what suffers. The first test compares the page
 * shown with a place that was saved from elsewhere. The second watches the error message and the
 * two ways out of it.
 */
import { expect, test } from "vitest";
import { openBook, pageCount, pageNumber, shownText, turnPage, waitForText } from "./app/reader.ts";
import { waitForShelf } from "./app/shelf.ts";
import { BOOKS_PATH, send } from "./startWithBackend.ts";
import { startWithBooks } from "./startWithBooks.ts";
import { story } from "./story.ts";

/**
 * Holds up GET requests on every path; the PUT that saves a place isn't matched.
 */
const SLOW = { path: "*", method: "GET", delayMs: 4000, times: 1000 };

test("on a slow line a book continues where it was read last, on whichever computer", async () => {
  const { program, backend, token, addCloudBook } = await startWithBooks();
  const text = story("The rain", 2000);
  const bookId = await addCloudBook("cloud", text);
  const readOnElsewhere = async (sentence: number) => {
    // Gives the start of the sentence after the given one: for 1000 that is sentence 1001, which
    // is why the page is searched for 1001. The given sentence can't be the last, or indexOf gives
    // -1.
    const rawStart = text.indexOf("The rain", text.indexOf(`at number ${sentence}.`));
    const progress = rawStart / text.length;
    await send(
      "PUT",
      backend,
      BOOKS_PATH,
      { action: "saveProgress", bookId, anchorText: "", progress, rawStart },
      token,
    );
    return rawStart;
  };
  const savedPlace = async () => {
    const headers = { Authorization: `Bearer ${token}` };
    const answer = await fetch(`${backend.origin}${BOOKS_PATH}?id=${bookId}`, { headers });
    return (await answer.json()).progress.rawStart;
  };
  await openBook(program, bookId);
  await pageCount(program);
  await turnPage(program);
  await expect.poll(savedPlace).toBeGreaterThan(0);

  // The book was read on elsewhere, and the shelf knows it already.
  const place = await readOnElsewhere(1000);
  await program.goTo("/");
  await waitForShelf(program);
  const percent = Math.round((place / text.length) * 100);
  // Once the shelf shows the rounded percentage, the program knows the new place before the line
  // gets slow.
  await program.page.locator(`[data-book-id="${bookId}"][style*="${percent}%"]`).waitFor();
  backend.control!.answerNext(SLOW);
  await openBook(program, bookId);
  await expect.poll(() => shownText(program)).toContain("number 1001.");
  await turnPage(program);
  // savedPlace asks with a GET too, which would be held up as well.
  await backend.control!.reset();
  await expect.poll(savedPlace).toBeGreaterThan(place);

  // This computer doesn't know yet that the book was read on, and the answer comes when the book is shown.
  await program.goTo("/");
  await waitForShelf(program);
  await readOnElsewhere(1500);
  backend.control!.answerNext(SLOW);
  await openBook(program, bookId);
  // Sentence 1501 opens chapter 26, as 1501 % 60 is 1; the search for "The rain" has skipped that
  // heading.
  await expect.poll(() => shownText(program)).toContain("number 1501.");
  expect(await pageNumber(program)).toBeGreaterThan(1);
});

test("a silent network is told as such, and a late answer still opens the book", async () => {
  const { program, backend, addCloudBook } = await startWithBooks();
  const { page } = program;
  const bookId = await addCloudBook("cloud", story("The rain", 60));
  await waitForShelf(program);
  backend.control!.answerNext(SLOW);
  await program.goTo(`/read/${bookId}`);
  const failure = page.getByTestId("reader-states").filter({ hasText: "Network error. Please try again." });
  await failure.waitFor();
  await backend.control!.reset();
  // Nothing is pressed here, so the book has to open by itself after the message.
  await waitForText(program);

  await program.goTo("/");
  await waitForShelf(program);
  // The upload needs the same backend, so it comes before the outage.
  const other = await addCloudBook("other", story("The wind", 60));
  await backend.control!.setOutage("drop");
  await program.goTo(`/read/${other}`);
  await failure.waitFor();
  await backend.control!.reset();
  await failure.getByRole("button", { name: "Retry" }).click();
  await waitForText(program);
});
