import { getDocument } from "pdfjs-dist/legacy/build/pdf.mjs";
import { expect, test, vi } from "vitest";
import { LockedFileError, NoTextFoundError } from "../importErrors.ts";
import { drawnPdf, FILLER, pdf, scannedPdf } from "../testing/bookFiles.ts";
import { parsePdf } from "./parsePdf.ts";

const open: typeof import("./openPdf.ts").openPdf = (data) => getDocument({ data, verbosity: 0 }).promise;

test("a PDF gives paragraphs, chapters and details", async () => {
  const book = await parsePdf(
    pdf(
      [
        [
          ["Erstes Kapitel", 18],
          ["Der Fuchs lief durch den Wald und such-"],
          ["te den Weg nach Hause zu seinem Bau."],
          ["Es war schon dunkel geworden, als er ihn", 12, 18],
          ["endlich fand."],
        ],
        [
          ["Am Morgen war der Fuchs noch da. Es war"],
          ["ein schöner Tag.".replace("ö", "oe")],
          ["Zweites Kapitel", 18],
          ["Ende."],
        ],
      ],
      [
        ["Erstes Kapitel", 0],
        [" ", 1],
        ["ZWEITES  KAPITEL", 1],
      ],
    ),
    { open },
  );
  expect(book).toEqual({
    title: "Der Wald",
    author: "Anna Fuchs",
    text: [
      "Erstes Kapitel",
      "Der Fuchs lief durch den Wald und suchte den Weg nach Hause zu seinem Bau.",
      "Es war schon dunkel geworden, als er ihn endlich fand.",
      "Am Morgen war der Fuchs noch da. Es war ein schoener Tag.",
      "Zweites Kapitel",
      "Ende.",
    ].join("\n\n"),
    toc: [
      { title: "Erstes Kapitel", level: 1, charOffset: 0 },
      { title: "ZWEITES  KAPITEL", level: 1, charOffset: book.text.indexOf("Zweites") },
    ],
  });
});

test("heads and page numbers go, what was cut by a page or an indent is joined, lists and verses keep their lines", async () => {
  const book = await parsePdf(
    pdf(
      [
        [
          ["Anna Fuchs  3"],
          [""],
          ["1 Der Wald . . . . . . . . . . . . . 3"],
          ["1.1 Der Bau . . . . . . . . . . . . . 4"],
          ["Kapitel 1", 18],
          ["Im tiefen \\(Wald\\)", 18],
          ["Fuchs: ein Tier mit rotem Fell, das in einem Bau"],
          ["wohnt und nachts auf die Suche nach Baden-", 12, 20],
          ["Baden geht, wo es Ein- und Ausgang der Stadt be-", 12, 20],
          ["wacht. Dort steht es lange im Regen und wartet", 12, 20],
          ["iii"],
        ],
        [
          ["4  Der Wald"],
          [""],
          ["auf den Morgen, bis die Sonne aufgeht. Es nimmt", 12, 20],
          ["mit:", 12, 20],
          ["- ein Huhn, das es in der Nacht gefunden hat und"],
          ["das schwer ist", 12, 10],
          ["- ein Ei"],
          ["iv"],
        ],
        [["Anna Fuchs  5"], [""], ["O Wald", 12, 40], ["so weit", 12, 40], ["so still", 12, 40], ["v"]],
      ],
      [["Im tiefen Wald", 0]],
    ),
    { open },
  );
  expect(book.text.split("\n\n")).toEqual([
    "1 Der Wald … 3",
    "1.1 Der Bau … 4",
    "Kapitel 1\nIm tiefen (Wald)",
    "Fuchs: ein Tier mit rotem Fell, das in einem Bau wohnt und nachts auf die Suche nach Baden-Baden geht, wo es Ein- und Ausgang der Stadt bewacht. Dort steht es lange im Regen und wartet auf den Morgen, bis die Sonne aufgeht. Es nimmt mit:",
    "- ein Huhn, das es in der Nacht gefunden hat und das schwer ist",
    "- ein Ei",
    "O Wald\nso weit\nso still",
  ]);
  expect(book.toc).toEqual([{ title: "Im tiefen Wald", level: 1, charOffset: book.text.indexOf("Kapitel 1") }]);
});

test("a last sentence without its full stop stays, also with a footnote under it", async () => {
  const lines: [string, number?][] = [
    ["Der Fuchs lief durch den Wald und suchte den Weg"],
    ["nach Hause zu seinem Bau, wo seine Jungen warteten"],
    ["und hungrig waren, denn der Winter war lang und"],
    ["1. So steht es in der ersten Ausgabe.", 9],
    ["2. Er dauerte bis zum April.", 9],
  ];
  const { text } = await parsePdf(pdf([lines]), { open });
  expect(text).toContain("Der Fuchs lief durch den Wald");
  expect(text).toContain("der Winter war lang und");
  expect(text).toMatch(/1\. So steht es.*\s+2\. Er dauerte/);
});

test("a scan is refused with the little that it says; so is what is no PDF", async () => {
  const refused = await parsePdf(pdf([[["Ida"]], [["Otto"]]]), { open }).catch((error: unknown) => error);
  expect(refused).toBeInstanceOf(NoTextFoundError);
  expect(refused).toMatchObject({ found: { title: "Der Wald", text: expect.stringContaining("Otto") } });
  await expect(parsePdf(new TextEncoder().encode("Es war einmal"), { open })).rejects.toThrow();
  const locked = Object.assign(new Error("No password given"), { name: "PasswordException" });
  await expect(parsePdf(new Uint8Array(), { open: () => Promise.reject(locked) })).rejects.toThrow(LockedFileError);
});

test("chapters behind an empty page, and on one, begin where their pages do", async () => {
  const lines = Array<[string]>(3).fill([FILLER.slice(0, 60)]);
  const outline: [string, number][] = ["Anfang", "Schluss", "Nachwort"].map((title, at) => [title, at && at + 1]);
  const { text, toc } = await parsePdf(pdf([lines, [], [["Es wurde Tag.", 18], ...lines], []], outline), { open });
  expect(toc?.map(({ charOffset }) => text.slice(charOffset).slice(0, 13))).toEqual([
    FILLER.slice(0, 13),
    "Es wurde Tag.",
    "",
  ]);
});

test.each([
  ["of a font that doesn't tell them count as no text", '\u0003!\u0004"\u0005'.repeat(40), ""],
  ["that are clear stay, though there is one among them that isn't", `${FILLER.slice(0, 200)}\ufffd`, undefined],
])("the letters %s", async (_which, str, found) => {
  const line = {
    str,
    dir: "ltr",
    width: 400,
    height: 12,
    transform: [12, 0, 0, 12, 50, 700],
  };
  const [destroy, cleanup] = [vi.fn(async () => {}), vi.fn()];
  const document = {
    numPages: 1,
    getPage: async () => ({ getTextContent: async () => ({ items: [line] }), cleanup }),
    getMetadata: async () => ({ info: {} }),
    loadingTask: { destroy },
  } as unknown as Awaited<ReturnType<typeof open>>;
  const book = await parsePdf(new Uint8Array(), { open: async () => document }).catch((error) => error.found);
  expect(book.text).toBe(found ?? str);
  for (const release of [cleanup, destroy]) expect(release).toHaveBeenCalledOnce();
});

type OpenedPdf = Awaited<ReturnType<typeof open>>;

/** The document with one of its pages changed. */
async function openWith(page: number, change: Partial<Awaited<ReturnType<OpenedPdf["getPage"]>>>) {
  const document = await open(pdf([[["Anfang."]], Array(3).fill([FILLER.slice(0, 60)])]));
  const getPage = document.getPage.bind(document);
  vi.spyOn(document, "getPage").mockImplementation(async (number) =>
    number === page ? Object.assign(await getPage(number), change) : getPage(number),
  );
  return document;
}

test("a page that can't be read is left out, and the book tells", async () => {
  const getTextContent = () => Promise.reject(new Error("damaged"));
  const book = await parsePdf(new Uint8Array(), { open: () => openWith(1, { getTextContent }) });
  expect(book).toMatchObject({ text: FILLER.slice(0, 182), isDamaged: true });

  const document = await open(pdf([[["Anfang."]], [["Ende."]]]));
  vi.spyOn(document, "getPage").mockRejectedValue(new Error("all damaged"));
  await expect(parsePdf(new Uint8Array(), { open: async () => document })).rejects.toThrow("all damaged");
});

test.each([
  ["scanned pages among typed ones are missing in the book, which tells so", 3, true],
  ["plates are no pages that are missing", 2, undefined],
])("%s", async (_what, count, isDamaged) => {
  const lineAt = (line: number) => `1 0 0 1 50 ${700 - 14 * line} Tm (${FILLER.slice(line * 7, line * 7 + 60)}) Tj`;
  const typed = ["/F 12 Tf", ...Array.from({ length: 20 }, (_, line) => lineAt(line))];
  const picture = ["ET 50 50 400 600 re f BT"];
  const file = drawnPdf([typed, ...Array(count).fill(picture), typed, picture]);
  expect((await parsePdf(file, { open })).isDamaged).toBe(isDamaged);
});

test.each([
  ["text", { getTextContent: () => new Promise<never>(() => {}) }],
  ["drawing", { getOperatorList: () => new Promise<never>(() => {}) }],
])("a page whose %s never ends ends the import", async (_what, change) => {
  const document = await openWith(1, change);
  vi.spyOn(document.loadingTask, "destroy").mockReturnValue(new Promise(() => {}));
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  try {
    const given = vi.fn();
    parsePdf(new Uint8Array(), { open: async () => document }).catch(given);
    const refused = async () => {
      await vi.advanceTimersByTimeAsync(60_000);
      return given.mock.lastCall?.[0]?.message;
    };
    await expect.poll(refused).toContain("doesn't end");
  } finally {
    vi.useRealTimers();
  }
});

test("a page that takes some seconds is waited for", async () => {
  const document = await open(pdf([Array(3).fill([FILLER.slice(0, 60)])]));
  const page = await document.getPage(1);
  const content = await page.getTextContent();
  const getTextContent = () =>
    new Promise<typeof content>((resolve) => {
      setTimeout(() => resolve(content), 6000);
    });
  vi.spyOn(document, "getPage").mockResolvedValue(Object.assign(page, { getTextContent }));
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  try {
    const given = vi.fn();
    parsePdf(new Uint8Array(), { open: async () => document }).then(given, given);
    const read = async () => {
      await vi.advanceTimersByTimeAsync(1000);
      return given.mock.lastCall?.[0]?.text;
    };
    await expect.poll(read).toContain(FILLER.slice(0, 60));
  } finally {
    vi.useRealTimers();
  }
});

test("a book whose details can't be read is a book all the same", async () => {
  const document = await open(pdf([Array(3).fill([FILLER.slice(0, 60)])]));
  vi.spyOn(document, "getMetadata").mockRejectedValue(new Error("damaged"));
  const book = await parsePdf(new Uint8Array(), { open: async () => document });
  expect([book.title, book.text.slice(0, 60)]).toEqual([undefined, FILLER.slice(0, 60)]);
});

test("a long scan is one, a long document without anything on its pages isn't", async () => {
  const picture = { width: 8, height: 8, jpeg: Uint8Array.of(0xff, 0xd8, 0xff, 0xd9) };
  const withoutPictures = (data: Uint8Array) => getDocument({ data, verbosity: 0, maxImageSize: 0 }).promise;
  const reading = parsePdf(scannedPdf(Array(101).fill(picture)), { open: withoutPictures });
  await expect(reading).rejects.toHaveProperty("found.text", "");
  const refused = await parsePdf(pdf(Array(150).fill([])), { open }).catch((error: unknown) => error);
  expect(refused).toBeInstanceOf(NoTextFoundError);
  expect(refused).not.toHaveProperty("found.text");
  const pages = Array.from({ length: 101 }, (_, page): [string][] => [[`Tag ${page}. ${FILLER.slice(0, 60)}`]]);
  expect((await parsePdf(pdf(pages), { open })).text).toContain("Tag 100.");
});

test("of a long document, contents that lead to its title page alone count for nothing, those without a place for their titles", async () => {
  const lines = Array<[string]>(30).fill([FILLER.slice(0, 60)]);
  const file = pdf(Array(15).fill(lines), [["Titel", 0]]);
  expect((await parsePdf(file, { open })).toc).toBeUndefined();
  const document = await open(pdf(Array(15).fill(lines)));
  vi.spyOn(document, "getOutline").mockResolvedValue([{ title: "Der Wald", dest: null, items: [] }] as never);
  expect((await parsePdf(file, { open: async () => document })).toc).toEqual([{ title: "Der Wald", level: 1 }]);
});
