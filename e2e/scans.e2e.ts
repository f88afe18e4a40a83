/*
 * Makes scans from known text, uploads them and compares the recognized book with what was
 * printed. The tests share one program, so books from earlier tests are still stored, and each
 * test counts them before its own upload. Results are read from the database, not from the screen.
 * Recognized text is never expected to be perfect: it is judged by its share of wrong characters.
 */
import { beforeAll, expect, test } from "vitest";
import { type PrintedPage, scan } from "./app/scans.ts";
import { confirmUpload, pickFile, upload, uploadError } from "./app/upload.ts";
import { startWithBooks } from "./startWithBooks.ts";

/** Starting the recognizer takes long on a busy machine. */
const PATIENCE_MS = 900_000;

let shelf: Awaited<ReturnType<typeof startWithBooks>>;
beforeAll(async () => {
  shelf = await startWithBooks();
});

interface StoredBook {
  language: string;
  content: string;
}
/**
 * Books come in the order in which they were added. The tests rely on this when they take the
 * books after an earlier count, or the last one, as the new ones.
 */
const storedBooks = () =>
  shelf.program
    .database()
    .prepare("SELECT language, content FROM hybrid_books ORDER BY created_at")
    .all() as StoredBook[];

/** The share of characters that were read wrongly. */
function errorRate(read: string, printed: string): number {
  // The row holds, for each beginning of the printed text, how many changes lead to it from what
  // has been read so far. Before the first character is read, a beginning of 3 characters costs 3.
  let row = Array.from({ length: printed.length + 1 }, (_, at) => at);
  for (const [at, character] of [...read].entries()) {
    const next = [at + 1];
    for (let column = 1; column <= printed.length; column += 1) {
      const changed = (row[column - 1] ?? 0) + (character === printed[column - 1] ? 0 : 1);
      // The cheapest of three ways is kept: the character is right or replaced, it was read though
      // it isn't printed, or a printed one was missed.
      next.push(Math.min(changed, (row[column] ?? 0) + 1, (next[column - 1] ?? 0) + 1));
    }
    row = next;
  }
  // "cat" read for "cart" lacks one of 4 characters, which gives 0.25. Much surplus text can bring
  // the rate above 1. The printed text must not be empty, as its length is the divisor.
  return (row.at(-1) ?? 0) / printed.length;
}

const ENGLISH = [
  "The old man walked slowly to the harbour because he wanted to see the ship that had come in from the north.",
  "It was a fine morning, and the gulls were crying over the grey water. Nobody had told him that the ship",
  "would leave again before the evening, and so he sat down on the wall and waited for his brother.",
];
/**
 * The second piece stops in the middle of a sentence that the third one ends, as in the English
 * text. None of these characters matches \w, so no initial is asked for.
 */
const CHINESE = [
  "老人想看看那条船，所以他慢慢地走到了港口。他说这条船很好，大家都喜欢它。",
  "海水是灰色的，孩子们在岸边跑来跑去，等着船上的人下来。没有人告诉他，这条船",
  "晚上以前就要离开，所以他坐在墙上，等他的弟弟。",
];

/** Two pages, of which one lay sideways in the scanner; the paragraph at the end of the first one goes on overleaf. */
const overTwoPages = ([first = "", second = "", third = ""]: readonly string[], head: string): PrintedPage[] => [
  { head, paragraphs: [first, second], goesOn: true, hasInitial: /\w/.test(first) },
  { head, paragraphs: [third], isContinued: true, sheet: 1.2, isSideways: true },
];

// Three printed pieces must become two paragraphs, because the second goes on over the page. The
// blank says how the halves are joined: with a space in English, with nothing in Chinese.
test.each([
  ["English", "'EB Garamond'", ENGLISH, " ", "en"],
  ["Chinese", "'Noto Serif SC Variable'", CHINESE, "", "zh"],
])(
  "a scan in %s becomes a book with its paragraphs",
  async (_name, font, [first, second, third], blank, language) => {
    const { program } = shelf;
    const pages = overTwoPages([first, second, third] as string[], language === "en" ? "THE HARBOUR" : "港口");
    await pickFile(program, "scan.pdf", await scan(program, font, pages));
    const before = storedBooks().length;
    await confirmUpload(program);
    await program.page.getByTestId("upload-modal").waitFor({ state: "detached", timeout: PATIENCE_MS });

    // Only books beyond the earlier count are looked at, so a book from another test can't be
    // mistaken for this one.
    const [book] = storedBooks().slice(before);
    expect(book?.language).toBe(language);
    const paragraphs = book?.content.split("\n\n") ?? [];
    expect(paragraphs).toHaveLength(2);
    // The text begins with its initial, which stands beside several lines.
    expect(book?.content.slice(0, 7)).toBe(first?.slice(0, 7));
    // Less than 6 in 100 characters may be wrong: in a text of 300 characters, 17 wrong ones pass
    // and 18 fail.
    expect(errorRate(book?.content ?? "", `${first}\n\n${second}${blank}${third}`)).toBeLessThan(0.06);
  },
  PATIENCE_MS,
);

test(
  "a scan in a language that the models don't know is refused, and leaves nothing behind",
  async () => {
    const { program } = shelf;
    const russian =
      "Старик медленно шёл к пристани, потому что хотел увидеть корабль. Мы были рады, что он пришёл к нам.";
    await pickFile(program, "scan.pdf", await scan(program, "'EB Garamond'", [{ paragraphs: [russian, russian] }]));
    const before = storedBooks().length;
    await confirmUpload(program);
    await program.page.locator('[data-instance="upload-error"]').waitFor({ timeout: PATIENCE_MS });
    expect(await uploadError(program)).toContain("This scan is in a language that the text recognizer doesn’t know.");
    // The refusal comes only after the upload was confirmed, so the count shows that no half-made
    // book was stored on the way.
    expect(storedBooks().length).toBe(before);
  },
  PATIENCE_MS,
);

test(
  "a scan that is being read can be left, and nothing goes on working on it",
  async () => {
    const { program } = shelf;
    const { page } = program;
    const workers = () => page.workers().length;
    const [workersBefore, booksBefore] = [workers(), storedBooks().length];
    // Thirty pages keep the recognizer busy long enough for the upload to be closed in the middle
    // of the work.
    const pages = Array.from({ length: 30 }, () => ({ paragraphs: ENGLISH }));
    await pickFile(program, "scan.pdf", await scan(program, "'EB Garamond'", pages));
    await confirmUpload(program);
    const progress = page.locator('[data-instance="upload-ocr-progress"]');
    await progress.waitFor({ timeout: PATIENCE_MS });
    // Workers must have been added by now; otherwise their absence after closing would prove
    // nothing.
    expect(workers()).toBeGreaterThan(workersBefore);
    await program.click("upload-modal-close");
    await page.getByTestId("dialog-cta").waitFor();
    // A worker that an earlier upload has left may end meanwhile, too.
    await expect.poll(workers).toBeLessThanOrEqual(workersBefore);
    expect(storedBooks()).toHaveLength(booksBefore);

    // A plain text is uploaded next. It shows that uploading still works after a scan was left,
    // and it must be the last book stored.
    await upload(program, "harbour.txt", ENGLISH.join("\n\n"));
    await expect.poll(() => storedBooks().at(-1)?.content).toBe(ENGLISH.join("\n\n"));
  },
  PATIENCE_MS,
);
