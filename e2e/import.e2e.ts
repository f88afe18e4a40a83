import { beforeAll, expect, test } from "vitest";
import type { TocEntry } from "#core/data/backend/records/books.ts";
import { EPUB_2, EPUB_3, encode, epub, pdf, utf16 } from "#core/text/import/testing/bookFiles.ts";
import { confirmUpload, pickFile, upload, uploadError } from "./app/upload.ts";
import { startWithBooks } from "./startWithBooks.ts";

const GERMAN = "Der alte Mann ging langsam zum Hafen, weil er das Schiff sehen wollte. „Schön“, sagte er.";
const RUSSIAN = "Старик медленно шёл к пристани, потому что хотел увидеть корабль. «Хорошо», — сказал он.";
const JAPANESE = "老人は船を見たかったので、ゆっくりと港へ歩いて行った。「いいね」と彼は言った。";
const CHINESE = "老人想看看那条船，所以他慢慢地走到了港口。他说这条船很好，大家都喜欢它。";

const story = (text: string, ...headings: string[]) =>
  headings.map((heading) => `${heading}\n\n${`${text} `.repeat(6)}\n`).join("\n");

interface StoredBook {
  title: string;
  author: string | null;
  language: string;
  cover_url: string | null;
  content: string;
  toc_json: string | null;
}

let shelf: Awaited<ReturnType<typeof startWithBooks>>;
let storedBooks: () => StoredBook[];
beforeAll(async () => {
  shelf = await startWithBooks();
  const query = shelf.program.database().prepare("SELECT * FROM hybrid_books ORDER BY created_at");
  storedBooks = () => query.all() as StoredBook[];
});

test.each([
  [
    "UTF-8 with a mark and CR LF",
    "am_hafen.txt",
    `\ufeff${story(GERMAN, "Kapitel 1", "Kapitel 2", "Kapitel 3").replaceAll("\n", "\r\n")}`,
    ["am hafen", null, "de", false, ["Kapitel 1", "Kapitel 2", "Kapitel 3"]],
  ],
  [
    "windows-1251",
    "пристань.txt",
    encode(story(RUSSIAN, "Глава 1", "Глава 2", "Глава 3"), "windows-1251"),
    ["пристань", null, "ru", false, ["Глава 1", "Глава 2", "Глава 3"]],
  ],
  [
    "Shift JIS",
    "minato.txt",
    encode(story(JAPANESE, "第一章", "第二章", "第三章"), "shift_jis"),
    ["minato", null, "ja", false, ["第一章", "第二章", "第三章"]],
  ],
  [
    "UTF-16",
    "gangkou.txt",
    utf16(`\ufeff${story(CHINESE, "第一章 港口", "第二章 船", "第三章 家")}`, true),
    ["gangkou", null, "zh", false, ["第一章 港口", "第二章 船", "第三章 家"]],
  ],
  ["EPUB 2", "2.epub", epub(EPUB_2), ["Wald & Wiese", "Anna Fuchs", "de", true, ["Eins", "Zwei", "Drei"]]],
  ["EPUB 3", "3.epub", epub(EPUB_3), ["Wald", null, "de", true, ["1. Der Wald"]]],
  [
    "HTML",
    "haven.html",
    `<title>Am Hafen</title><meta name="author" content="Jan Meer"><h1>Kapitel 1</h1>${GERMAN}<h1>Kapitel 2</h1>${GERMAN}`,
    ["Am Hafen", "Jan Meer", "de", false, ["Kapitel 1", "Kapitel 2"]],
  ],
  [
    "a PDF with an outline",
    "x.pdf",
    pdf(
      ["Erstes Kapitel", "Zweites Kapitel"].map((heading) => [
        [heading, 18],
        [`Der alte Mann ging zum Hafen und sah: ${heading}.`],
      ]),
      [
        ["Erstes Kapitel", 0],
        ["Zweites Kapitel", 1],
      ],
    ),
    ["Der Wald", "Anna Fuchs", "de", false, ["Erstes Kapitel", "Zweites Kapitel"]],
  ],
])(
  "%s gives a book with its details and chapters",
  async (_kind, name, content, [title, author, language, hasCover, chapters]) => {
    const before = storedBooks().length;
    await upload(shelf.program, name, content);
    await expect.poll(() => storedBooks().length).toBe(before + 1);
    const book = storedBooks().at(-1)!;
    const toc = JSON.parse(book.toc_json ?? "[]") as TocEntry[];
    const headings = toc.map(({ charOffset }) => book.content.slice(charOffset).split("\n")[0]);
    expect([book.title, book.author, book.language, book.cover_url !== null, headings]).toEqual([
      title,
      author,
      language,
      hasCover,
      chapters,
    ]);
    expect(toc.map((entry) => entry.title)).toEqual(chapters);
  },
);

const LOCK = {
  "META-INF/encryption.xml": `<encryption><EncryptedData><CipherData><CipherReference URI="1.xhtml"/></CipherData></EncryptedData></encryption>`,
};

/** A PDF that asks for a password which nobody knows. */
function lockedPdf(): string {
  const key = "0".repeat(64);
  const lock = `/Encrypt << /Filter /Standard /V 1 /R 2 /P -4 /O <${key}> /U <${key}> >> /ID [<00> <00>]`;
  return new TextDecoder().decode(pdf([[[GERMAN.slice(0, 60)]]])).replace("/Info", `${lock} /Info`);
}

test.each([
  ["damaged", "cut.epub", epub(EPUB_2).subarray(0, 900), "isn’t a format we can read"],
  ["encrypted", "locked.epub", epub({ ...EPUB_3, "1.xhtml": noise(), ...LOCK }), "copy protection"],
  ["encrypted", "locked.pdf", lockedPdf(), "locked by a password"],
  ["empty", "empty.html", "", "empty"],
  ["mislabelled", "picture.txt", noise(), "isn’t a format we can read"],
  ["small, but unpacks to 300 MB", "bomb.epub", epub({ ...EPUB_3, filler: new Uint8Array(300e6) }), "under 100MB"],
])("a file that is %s (%s), is refused, and the next one goes in", async (_why, name, content, message) => {
  const before = storedBooks().length;
  await pickFile(shelf.program, name, content);
  await confirmUpload(shelf.program);
  await expect.poll(() => uploadError(shelf.program)).toContain(message);
  expect(storedBooks().length).toBe(before);

  await upload(shelf.program, `after-${name}.txt`, story(GERMAN, name));
  await expect.poll(() => storedBooks().length).toBe(before + 1);
});

test("a file of more than 100 MiB is refused when it is picked, also by somebody who comes from the settings", async () => {
  const { page } = shelf.program;
  await shelf.program.goTo("/settings");
  await page.getByTestId("settings-page").waitFor();
  await shelf.program.click("home-upload-btn");
  await page.getByTestId("upload-file-input").evaluate((input) => {
    const files = new DataTransfer();
    files.items.add(new File([new Uint8Array(100 * 1024 * 1024 + 1)], "huge.txt"));
    (input as HTMLInputElement).files = files.files;
    input.dispatchEvent(new Event("change", { bubbles: true }));
  });
  await expect.poll(() => uploadError(shelf.program)).toContain("under 100MB");
  expect(await page.getByTestId("dialog-cta").count()).toBe(0);
});

function noise(): Uint8Array {
  return Uint8Array.from({ length: 5000 }, (_, at) => (at * at * 31 + at * 7) % 256);
}
