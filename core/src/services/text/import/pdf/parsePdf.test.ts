import { getDocument } from "pdfjs-dist/legacy/build/pdf.mjs";
import { expect, test } from "vitest";
import { NoTextFoundError } from "../importErrors.ts";
import { pdf } from "../testing/bookFiles.ts";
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
    open,
  );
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
  await expect(parsePdf(pdf([[["Page 1"]], [["Page 2"]]]), open)).rejects.toThrow(NoTextFoundError);
  await expect(parsePdf(new TextEncoder().encode("Es war einmal"), open)).rejects.toThrow();
});
