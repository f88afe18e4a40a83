/*
 * Changes settings of the reader, of a book and of the account, and checks both what is shown and
 * what reaches the backend. Each test starts a program with a backend of its own and closes that
 * backend at the end. Many checks turn on the moment at which a change is saved: before a restart,
 * while an answer is still awaited, or when the backend refuses. The backend's `control` records
 * requests and can delay or refuse answers, and `look` reads the reader's appearance from the
 * page.
 */
import { expect, test } from "vitest";
import { signIn, signInAsGuest } from "./app/account.ts";
import { enlargeText, openBook } from "./app/reader.ts";
import { shownTitles } from "./app/shelf.ts";
import { type Program, startProgram } from "./driver.ts";
import { ANNA, BOOKS_PATH, writesTo } from "./startWithBackend.ts";
import { startWithBooks } from "./startWithBooks.ts";
import { story } from "./story.ts";

const NICKNAME_PATH = "/api/v1/auth/me";

/** How the reader shows its text, as far as that can be chosen. */
const look = ({ page }: Program) =>
  page.getByTestId("reader").evaluate((reader) => {
    // Computed styles tell what is really drawn, whatever setting it came from. Of the font list
    // only the first name is kept, without quotes: `"Cormorant Garamond", serif` gives Cormorant
    // Garamond. The texture is undefined when the reader has no `data-tex`.
    const { fontSize, fontFamily } = getComputedStyle(reader.querySelector(".reader-content")!);
    return {
      fontSize,
      font: fontFamily.split(",")[0]!.replaceAll('"', ""),
      texture: reader.dataset.tex,
      paper: getComputedStyle(reader).backgroundColor,
    };
  });

const inSettings = (program: Program, instance: string) => program.page.locator(`[data-instance="${instance}"]`);

test("what is chosen for all books, and for one, shows at once, after a restart and on another computer", async () => {
  const { program, backend, addCloudBook, addLocalBook } = await startWithBooks();
  const { page } = program;
  const first = await addCloudBook("Erstes", story("Anna", 60), "de");
  const second = await addCloudBook("Zweites", story("Ben", 60), "de");
  const local = addLocalBook("Drittes", story("Cleo", 60), {}, "de");

  await openBook(program, first);
  await program.goTo("/settings#reading");
  await page.getByTestId("settings-font-size-range").fill("24");
  // The font is chosen for German, and all three books are in German, so it has to show in each of
  // them.
  await program.click("settings-add-language-btn");
  await program.click("settings-add-language-option-de");
  await program.click("settings-font-select-de");
  await program.click("settings-font-option-de-cormorant-garamond");
  await inSettings(program, "settings-reader-texture-linen").click();
  await program.click("settings-reader-bg-color-light-#faf9f6");
  // The paper is the chosen colour as the browser reports it: fa, f9 and f6 are 250, 249 and 246.
  const chosen = {
    fontSize: "24px",
    font: "Cormorant Garamond",
    texture: "linen",
    paper: "rgb(250, 249, 246)",
  };
  await openBook(program, first);
  await expect.poll(() => look(program)).toEqual(chosen);

  await program.goTo(`/books/${second}/settings`);
  await page.getByTestId("settings-font-size-range").fill("15");
  await program.click("settings-reader-texture-none");
  // Only size and texture were chosen for the second book. Its font and paper still have to come
  // from the choice for all books.
  const chosenForSecond = { ...chosen, fontSize: "15px", texture: undefined };
  await openBook(program, second);
  await expect.poll(() => look(program)).toEqual(chosenForSecond);
  // The last choices are sent a moment later than the others.
  for (const last of ['"readerBgColorLight":"#faf9f6"', '"readerTexture":null']) {
    // Waiting here matters for the second computer, which can only learn of choices that have
    // reached the backend. No texture is sent as null.
    await expect.poll(() => writesTo(backend).some(({ body }) => body.includes(last))).toBe(true);
  }

  await program.restart();
  // A second program with the same backend and account. It stands for the other computer, so the
  // local book is checked on the first one only.
  const other = await startProgram({ env: { CORVANE_BACKEND_ORIGIN: backend.origin } });
  await signIn(other, ANNA);
  for (const [computer, book, expected] of [
    [program, first, chosen],
    [program, second, chosenForSecond],
    [program, local, chosen],
    [other, first, chosen],
    [other, second, chosenForSecond],
  ] as const) {
    await openBook(computer, book);
    await expect.poll(() => look(computer)).toEqual(expected);
  }
  await backend.close();
});

test("a text size that was changed in the moment before the window closes is kept, for one book and for all", async () => {
  const { program, backend, addLocalBook } = await startWithBooks();
  const [first, second] = [addLocalBook("Erstes", story("Anna", 60)), addLocalBook("Zweites", story("Ben", 60))];
  await openBook(program, first);
  const textSize = async () => Number.parseFloat((await look(program)).fontSize);
  const before = await textSize();
  // Nothing is awaited between the change and the restart, here and again below. A wait would let
  // an ordinary delayed save finish and hide the case being tested.
  await enlargeText(program, 2);
  await program.restart();
  await openBook(program, first);
  await expect.poll(textSize).toBeGreaterThan(before);

  await program.goTo("/settings#reading");
  await program.page.getByTestId("settings-font-size-range").fill("26");
  await program.restart();
  // The first book now has a size of its own, so the size for all books is checked on the second,
  // which has none.
  await openBook(program, second);
  await expect.poll(textSize).toBe(26);
  await backend.close();
});

test("a book's fields are saved when something was typed into them, and not when they are walked through", async () => {
  const { program, backend, addCloudBook } = await startWithBooks();
  const { page } = program;
  const id = await addCloudBook("Umbrellas", story("Anna", 10));
  await program.goTo(`/books/${id}/settings`);
  await page.getByTestId("book-hero").waitFor();
  const writes = () => writesTo(backend).map(({ body }) => body);
  // Empties the record in place, so `writes` counts only what is sent from here on.
  backend.control!.requests.length = 0;
  await page.locator(".book-hero-input-title").focus();
  for (let stop = 0; stop < 10; stop += 1) await page.keyboard.press("Tab");
  expect(writes()).toEqual([]);

  await page.getByTestId("book-meta-author").fill(" Ada Regen ");
  await page.keyboard.press("Enter");
  // The author is saved without the spaces around it, and the other field that shows the author
  // follows.
  await expect.poll(() => page.getByTestId("book-settings-hero-author-input").inputValue()).toBe("Ada Regen");
  await page.getByTestId("book-meta-title").fill("  ");
  // Moving on to this field leaves the blank title, which goes back to the old one without being
  // sent. The number fails its check: the weighted sum of its digits is 101 and would have to be a
  // multiple of 10. So the author remains the only write.
  await page.getByTestId("book-meta-isbn").fill("978-3-16-148410-1");
  await page.keyboard.press("Tab");
  expect(await page.getByTestId("book-meta-title").inputValue()).toBe("Umbrellas");
  await expect.poll(() => page.getByTestId("toast").textContent()).toContain("Invalid ISBN");
  expect(writes()).toHaveLength(1);

  // The answer takes half a second, so the page is left while the save is still under way. The
  // shelf has to show the new title all the same.
  backend.control!.answerNext({ path: BOOKS_PATH, method: "PUT", delayMs: 500 });
  await page.getByTestId("book-meta-title").fill("Parasols");
  await page.evaluate(() => history.back());
  await expect.poll(writes).toHaveLength(2);
  expect(writes()[1]).toContain("Parasols");
  await expect.poll(() => shownTitles(program)).toEqual(["Parasols"]);

  await program.goTo(`/books/${id}/settings`);
  await page.getByTestId("book-meta-title").fill("Raincoats");
  // What the window sends while it closes may not arrive.
  await backend.control!.setOutage("refuse");
  // The backend refuses while the program quits, so the title has to be kept on this computer to
  // be there after the next start.
  await program.quit();
  await backend.control!.reset();
  await program.start();
  await expect.poll(() => shownTitles(program)).toEqual(["Raincoats"]);
  await backend.close();
});

test("an account gets another name, and is deleted at the second press; the books of this computer stay", async () => {
  const { program, backend, addLocalBook, addCloudBook } = await startWithBooks();
  const { page } = program;
  addLocalBook("Stays", story("Anna", 10));
  await addCloudBook("Goes", story("Anna", 10));
  await program.load("/settings");

  await program.click("settings-nickname-edit");
  await page.getByTestId("settings-nickname-input").fill("Anni");
  backend.control!.requests.length = 0;
  // While the answer is delayed, Enter has already asked for the save and Tab then leaves the
  // field. Both could save the name, but only one PUT may be sent.
  backend.control!.answerNext({ path: NICKNAME_PATH, delayMs: 200 });
  await page.keyboard.press("Enter");
  await page.keyboard.press("Tab");
  await expect.poll(() => page.getByTestId("settings-nickname-display").textContent()).toBe("Anni");
  await expect.poll(() => page.getByTestId("user-menu-btn").textContent()).toContain("Anni");
  const asked = (method: string) => backend.control!.requests.filter((request) => request.method === method).length;
  expect(asked("PUT")).toBe(1);

  await program.click("settings-delete-account");
  await program.click("confirm-action-cancel");
  // Cancelling takes the first press back, so this press asks again and must not delete anything
  // yet.
  await program.click("settings-delete-account");
  expect(asked("DELETE")).toBe(0);
  await program.click("settings-confirm-delete");
  await page.getByTestId("login-form").waitFor();
  expect(asked("DELETE")).toBe(1);
  await signInAsGuest(program);
  // The cloud book went with its account. The local one is shown to the guest because it belongs
  // to this computer.
  await expect.poll(() => shownTitles(program)).toEqual(["Stays"]);
  await backend.close();
});
