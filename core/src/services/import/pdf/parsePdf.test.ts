/*
 * Writes small PDFs as plain text, object by object, and checks what parsePdf makes of them when
 * pdf.js opens them. Size, indent and line order are the only layout hints that a test sets, so
 * each expected paragraph or heading can be traced to them.
 */
import { getDocument } from "pdfjs-dist/legacy/build/pdf.mjs";
import { expect, test } from "vitest";
import { NoTextFoundError } from "../importErrors.ts";
import { parsePdf } from "./parsePdf.ts";

const open: typeof import("./openPdf.ts").openPdf = (data) => getDocument({ data, verbosity: 0 }).promise;

/** Each line has its text and, where it differs, its size and how far it is indented. */
type Line = [text: string, size?: number, indent?: number];

function pdf(pages: Line[][], outline: [title: string, page: number][] = []): Uint8Array {
  // Objects 1 to 4 are fixed, each page then takes two numbers, itself and its content, and the
  // outline follows. With two pages these are 5 to 8, and the outline starts at 9. The numbers
  // must match the order of the array below.
  const pageObject = (page: number) => 5 + page * 2;
  const outlineObject = (at: number) => 5 + pages.length * 2 + at;
  const streamOf = (lines: Line[]) => {
    const shown = lines.map(([text, size = 12, indent = 0], at) => {
      // Lines lie 14 points apart, downwards from 700: the third line with an indent of 18 starts
      // at x 90, y 672.
      return `/F ${size} Tf 1 0 0 1 ${72 + indent} ${700 - at * 14} Tm (${text}) Tj`;
    });
    const content = `BT ${shown.join(" ")} ET`;
    // Length counts characters but has to be bytes, so the text must stay ASCII; hence the "oe" in
    // the test below.
    return `<< /Length ${content.length} >> stream\n${content}\nendstream`;
  };
  const objects = [
    "<< /Type /Catalog /Pages 3 0 R /Outlines 4 0 R >>",
    "<< /Title ( Der Wald ) /Author () >>",
    `<< /Type /Pages /Count ${pages.length} /Kids [${pages.map((_, at) => `${pageObject(at)} 0 R`).join(" ")}]
       /MediaBox [0 0 612 792] /Resources << /Font << /F << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> >> >> >>`,
    outline.length > 0 ? `<< /First ${outlineObject(0)} 0 R >>` : "<< >>",
    ...pages.flatMap((lines, at) => [
      `<< /Type /Page /Parent 3 0 R /Contents ${pageObject(at) + 1} 0 R >>`,
      streamOf(lines),
    ]),
    ...outline.map(([title, page], at) => {
      const next = at + 1 < outline.length ? `/Next ${outlineObject(at + 1)} 0 R` : "";
      return `<< /Title (${title}) /Parent 4 0 R ${next} /Dest [${pageObject(page)} 0 R /Fit] >>`;
    }),
  ];
  // The reader finds the objects by itself where the table of their places is missing.
  const body = objects.map((object, at) => `${at + 1} 0 obj ${object} endobj`).join("\n");
  return new TextEncoder().encode(`%PDF-1.4\n${body}\ntrailer << /Root 1 0 R /Info 2 0 R >>\n%%EOF`);
}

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
    open,
  );
  // "such-" and "te" are joined without the hyphen, and the indented line opens a paragraph. The
  // blank outline title gives no chapter, and "ZWEITES  KAPITEL" finds its heading despite its
  // capitals and double space.
  expect(book).toEqual({
    title: "Der Wald",
    author: undefined,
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

test("a scan is refused, whatever its text layer holds; so is what is no PDF", async () => {
  // Both pages do have text, but mere page numbers don't make a book.
  await expect(parsePdf(pdf([[["Page 1"]], [["Page 2"]]]), open)).rejects.toThrow(NoTextFoundError);
  await expect(parsePdf(new TextEncoder().encode("Es war einmal"), open)).rejects.toThrow();
});
