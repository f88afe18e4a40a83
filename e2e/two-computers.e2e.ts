/*
 * Runs two programs, home and work, on one account and one backend, and checks what each gets of
 * the other's changes to notes, ink, reading place and text size. The programs send their changes
 * in the background, so a test polls the backend until a change has arrived before the other side
 * builds on it. That fixes who knew what at the time of a change, which decides whether two
 * changes are merged or kept side by side. Outages and refusals are switched on at the backend and
 * have to be reset before the held-back changes can arrive.
 */
import { expect, test } from "vitest";
import type { InkMark } from "#core/data/backend/records/ink.ts";
import type { Note } from "#core/data/backend/records/notes.ts";
import { signIn } from "./app/account.ts";
import { drawAround, drawStroke, shownMarks, takeUpPen } from "./app/ink.ts";
import { enlargeText, goToPage, openBook, pageCount, pageNumber, turnPage } from "./app/reader.ts";
import { waitForShelf } from "./app/shelf.ts";
import { type Program, startProgram } from "./driver.ts";
import { ANNA, BOOKS_PATH, send } from "./startWithBackend.ts";
import { startWithBooks } from "./startWithBooks.ts";

const TEXT = `Der alte Fischer ging früh zum Wasser und sah lange hinaus. Niemand wusste, warum er jeden Morgen kam.

Am Abend saß er am Feuer und flickte die Netze, bis der Wind sich legte.`;

/** One account and one book on two computers, and what the account has of it. */
async function startOnBoth(text = TEXT) {
  const { program: home, backend, token, addCloudBook } = await startWithBooks();
  const bookId = await addCloudBook("Fischer", text, "de");
  // Pointed at the backend that the first program uses; together with the account this is what
  // connects the two.
  const work = await startProgram({ env: { CORVANE_BACKEND_ORIGIN: backend.origin } });
  await signIn(work, ANNA);
  // Asks the backend directly, past both programs, so the answer is what the account holds and not
  // what a window shows.
  const ask = (path: string) => send("GET", backend, `/api/v1/books/${bookId}/${path}`, undefined, token);
  return {
    home,
    work,
    backend,
    token,
    bookId,
    // A note becomes its text and colour, such as "Eins. yellow". Sorting makes the comparison
    // independent of the order in which the backend lists them.
    notes: async (): Promise<string[]> =>
      (await ask("notes")).notes.map(({ note, color }: Note) => `${note} ${color}`).sort(),
    marks: async (): Promise<InkMark[]> => (await ask("ink")).marks,
    /** The text size that was chosen for the book. */
    fontSize: async (): Promise<number | undefined> => (await ask("settings")).prefs.fontSize,
  };
}

async function open(program: Program, bookId: string): Promise<void> {
  await openBook(program, bookId);
  await pageCount(program);
}

async function openNotes(program: Program): Promise<void> {
  // isVisible answers at once without waiting. With the list already open the menu is left alone,
  // so notes can be changed several times in a row.
  if (await program.page.getByTestId("notes-list").isVisible()) return;
  await program.page.locator('[data-instance="reader-menu-btn"]').click();
  await program.click("notes-btn");
}

async function takeUpNote(program: Program): Promise<void> {
  await openNotes(program);
  // Takes the first note of the list, so the tests that come here have just one note in the book
  // at that time.
  await program.page.getByTestId("notes-list-item").first().hover();
  await program.page.getByTestId("note-edit-btn").first().click();
}

async function changeNote(program: Program, change: (page: Program["page"]) => Promise<void>): Promise<void> {
  await takeUpNote(program);
  await change(program.page);
  await program.click("note-save-btn");
}

/**
 * Gives a function of the page, so that it can be handed to changeNote or called on the spot, as
 * addNote does.
 */
const write = (text: string) => (page: Program["page"]) => page.getByTestId("note-input-textarea").fill(text);

/** Adds a note to the first sentence. */
async function addNote(program: Program, text: string): Promise<void> {
  const sentence = program.page.locator('[data-testid="clickable-text"]').first();
  // Three clicks take the whole sentence. Without a position the click would go to the middle of
  // the element; this one stays near its upper left corner.
  await sentence.click({ clickCount: 3, position: { x: 60, y: 10 } });
  await program.click("note-btn");
  await write(text)(program.page);
  await program.click("note-save-btn");
}

const listed = ({ page }: Program) => page.locator(".notes-list-item-preview").allTextContents();

test("a note that both computers change keeps every word", async () => {
  const { home, work, backend, bookId, notes } = await startOnBoth();
  await open(home, bookId);
  await addNote(home, "Eins.");
  await expect.poll(notes).toEqual(["Eins. yellow"]);
  await open(work, bookId);

  await changeNote(home, write("Eins. Zwei. Drei."));
  await expect.poll(notes).toEqual(["Eins. Zwei. Drei. yellow"]);
  // Work changes the colour alone, and the text that home wrote meanwhile has to survive it: the
  // two changes touch different parts of the note and are merged.
  await changeNote(work, (page) => page.getByTestId("color-blue").click());
  await expect.poll(notes).toEqual(["Eins. Zwei. Drei. blue"]);
  await expect.poll(() => listed(work)).toEqual(["Eins. Zwei. Drei."]);

  // Both change the note without having seen what the other writes.
  await takeUpNote(home);
  // Home's editor is open by now, with the text "Eins. Zwei. Drei." in it. Work saves during the
  // outage, so its change has to wait.
  await backend.control!.setOutage("refuse");
  await changeNote(work, write("Im Zug."));
  await backend.control!.reset();
  // Only the backend was out of reach, so the browser has no reason to fire this event itself. It
  // gets the waiting change sent.
  await work.page.evaluate(() => dispatchEvent(new Event("online")));
  await expect.poll(notes).toEqual(["Im Zug. blue"]);
  // Home still writes on the basis of the old text. Both have now changed the same part of the
  // note, so neither text replaces the other: a second note appears, blue like the first.
  await write("Zu Hause.")(home.page);
  await home.click("note-save-btn");
  await expect.poll(notes).toEqual(["Im Zug. blue", "Zu Hause. blue"]);
  // Each program leaves the book and opens it again, so both lists have to show the two notes
  // after a fresh start of the reader.
  for (const program of [home, work]) {
    await program.goTo("/");
    await waitForShelf(program);
    await open(program, bookId);
    await openNotes(program);
    await expect.poll(async () => (await listed(program)).sort()).toEqual(["Im Zug.", "Zu Hause."]);
  }
  await backend.close();
});

test("ink of the other computer is there when the book is opened again, and outlives a change here", async () => {
  const { home, work, backend, bookId, marks } = await startOnBoth();
  await open(work, bookId);
  await open(home, bookId);
  await takeUpPen(home);
  await drawAround(home, "Morgen");
  await home.click("ink-bar-done");
  await expect.poll(marks).toHaveLength(1);
  await work.goTo("/");
  await waitForShelf(work);
  await open(work, bookId);
  await expect.poll(() => shownMarks(work)).toEqual({ circle: "Morgen" });

  await home.page.getByTestId("ink-mark-hit").first().click();
  await home.click("ink-note");
  await drawOnPad(home);
  await home.click("ink-pad-done");
  // As long as there is no mark with a pad this is undefined, and the poll goes on.
  await expect.poll(async () => (await marks())[0]?.pad?.strokes.length).toBe(1);
  await work.page.getByTestId("ink-mark-hit").first().click();
  // Work has not opened the book again since home drew on the pad. Changing the colour must not
  // drop the pad: the backend ends up with the new colour and still one stroke.
  await work.page.locator('[data-testid^="ink-mark-color-"]').nth(2).click();
  await expect
    .poll(async () => (await marks()).map(({ color, pad }) => [color, pad?.strokes.length]))
    .toEqual([["#002fa7", 1]]);
  await work.page.getByTestId("ink-mark-badge").waitFor();
  await backend.close();
});

async function drawOnPad(program: Program): Promise<void> {
  // A trial click does the checks of a click without clicking. It waits until the sheet has
  // stopped moving, as boundingBox would measure it in mid-movement.
  await program.page.getByTestId("ink-pad-sheet").click({ trial: true });
  const { x, y } = (await program.page.getByTestId("ink-pad-sheet").boundingBox())!;
  await drawStroke(program, [
    [x + 20, y + 20],
    [x + 60, y + 40],
  ]);
}

test("whoever draws, or changes a note, in a book that was deleted on the other computer is told so", async () => {
  const { home, work, backend, token, bookId, notes } = await startOnBoth();
  await open(home, bookId);
  await addNote(home, "Eins.");
  await expect.poll(notes).toEqual(["Eins. yellow"]);
  await open(work, bookId);
  await openNotes(work);
  // Deleted through the API, while both programs still have the book open.
  await send("DELETE", backend, `${BOOKS_PATH}?id=${bookId}`, undefined, token);
  const isTold = ({ page }: Program) =>
    page.getByText("deleted on another computer").first().waitFor({ timeout: 20_000 });

  // The wait for the message starts together with the action, so that a message that shows only
  // for a while is not missed.
  await Promise.all([isTold(home), takeUpPen(home).then(() => drawAround(home, "Morgen"))]);
  await Promise.all([isTold(work), changeNote(work, write("Zwei."))]);
  await backend.close();
});

test("a window left open goes on where the book was read elsewhere, for a reader who is back or turns a page", async () => {
  // Sixty times the text, so that there are pages enough to go to the eighth.
  const { home, work, backend, token, bookId } = await startOnBoth(TEXT.repeat(60));
  for (const program of [home, work]) await open(program, bookId);
  // Returns only when the backend has another reading place than before, so that home can find the
  // new one when it asks.
  const readOnElsewhere = async (page: number) => {
    const place = async () => (await send("GET", backend, `${BOOKS_PATH}?id=${bookId}`, undefined, token)).progress;
    const before = await place();
    await goToPage(work, page);
    await expect.poll(place).not.toEqual(before);
  };
  await readOnElsewhere(5);
  await home.page.evaluate(() => window.dispatchEvent(new Event("focus")));
  await expect.poll(() => pageNumber(home)).toBe(5);

  await readOnElsewhere(8);
  // Home stands on page 5, so a plain turn would lead to 6. It has to end on 8, where work was
  // reading.
  await turnPage(home);
  await expect.poll(() => pageNumber(home)).toBe(8);
});

test("a change that is refused with a 401 signs nobody out and holds up no other; preferences reach the other computer", async () => {
  const { home, work, backend, bookId, notes, marks, fontSize } = await startOnBoth();
  await open(home, bookId);
  await addNote(home, "Eins.");
  await expect.poll(notes).toEqual(["Eins. yellow"]);
  // Only the saving of notes is refused. The high count keeps repeated attempts from using up the
  // refusals before the reset.
  backend.control!.answerNext({ path: "/api/v1/notes/*", method: "PUT", status: 401, times: 1000 });
  await changeNote(home, write("Zwei."));
  await home.page.keyboard.press("Escape");
  await takeUpPen(home);
  await drawAround(home, "Morgen");
  await home.click("ink-bar-done");
  // The ink arrives although the note changed before it is still being refused.
  await expect.poll(marks).toHaveLength(1);
  await enlargeText(home, 2);
  await open(work, bookId);
  // Enlarging twice ends at 22, which work has to show as 22px once it opens the book again.
  await expect.poll(fontSize).toBe(22);
  await work.goTo("/");
  await waitForShelf(work);
  await open(work, bookId);
  const shownSize = () => work.page.locator(".reader-content").evaluate((text) => getComputedStyle(text).fontSize);
  await expect.poll(shownSize).toBe("22px");
  // The backend still has the old text. The refused change was kept at home and goes out after the
  // reset.
  expect(await notes()).toEqual(["Eins. yellow"]);
  await backend.control!.reset();
  await home.page.evaluate(() => dispatchEvent(new Event("online")));
  await expect.poll(notes).toEqual(["Zwei. yellow"]);
  await backend.close();
});
