import { expect, test } from "vitest";
import { signIn, signOut } from "./app/account.ts";
import { shownText } from "./app/reader.ts";
import { openFromShelf } from "./app/shelf.ts";
import { ANNA, addCloudBook, BEN, BOOKS_PATH, register, startWithBackend } from "./startWithBackend.ts";

const ANNAS_WORDS = "Anna alone reads of the lighthouse";

test("whoever signs in next and presses the back button never sees the last reader's book", async () => {
  const { program, backend } = await startWithBackend();
  const { page } = program;
  const { token } = await register(backend, ANNA);
  await register(backend, BEN);
  const id = await addCloudBook(backend, token, {
    title: "Lighthouse",
    text: `${ANNAS_WORDS}. ${"More of it. ".repeat(400)}`,
  });

  await signIn(program, ANNA);
  await openFromShelf(program, "Lighthouse");
  expect(await shownText(program)).toContain(ANNAS_WORDS);
  await signOut(program);
  await signIn(program, BEN);

  // Until the backend refuses, nothing but the program's own manners hides the book.
  backend.control!.answerNext({ path: BOOKS_PATH, delayMs: 1500, times: 3 });
  await page.evaluate((words) => {
    const seen: string[] = [];
    Object.assign(globalThis, { seen });
    new MutationObserver(() => document.body.textContent.includes(words) && seen.push(location.pathname)).observe(
      document.body,
      { childList: true, subtree: true, characterData: true },
    );
  }, ANNAS_WORDS);
  await page.evaluate(async (id) => {
    while (!location.pathname.endsWith(id)) {
      const isBack = new Promise((resolve) => addEventListener("popstate", resolve, { once: true }));
      history.back();
      await isBack;
    }
  }, id);
  await page.getByTestId("reader-error-title").waitFor();
  expect(await page.evaluate(() => (globalThis as unknown as { seen: string[] }).seen)).toEqual([]);
  await backend.close();
});
