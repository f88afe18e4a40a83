/*
 * Runs pdfOutlineToc on a hand-made outline over four short pages and compares the level and
 * offset of its entries. The stub document turns a name into an object and an object into a page
 * index, so the three kinds of destination meet in one search for the heading. A second run with a
 * rejecting getOutline expects undefined.
 */
import type { PDFDocumentProxy } from "pdfjs-dist";
import { expect, test } from "vitest";
import { pdfOutlineToc } from "./pdfOutline.ts";

test("chapters are found by the name, the object or the number of their page; one without a page keeps its title", async () => {
  const pages = [
    "Erster Teil\n\nEs regnete.\n\n",
    "Er sah den ganzen Tag das Haus an.\n\nDas Haus\n\nEs schneite.\n\n",
    "Der Wald\n\nEs stürmte.\n\n",
    // With letters that are printed as one.
    "Er ﬂog ﬂink und ﬂach, ﬂeißig und ﬂott.\n\nEnde\n\nDer Ausﬂug\n\nEs hagelte.",
  ];
  const text = pages.join("");
  // A page must not repeat text from an earlier one, since indexOf takes the first match.
  const starts = pages.map((page) => text.indexOf(page));
  const object = (page: number) => ({ num: page, gen: 0 });
  // "DAS HAUS AN" has 22 characters before it in its paragraph, not under LONGEST_LABEL (20), so
  // the plain first match is its offset.
  const outline = [
    { title: "Erster Teil", dest: "part", items: [{ title: "Das Haus", dest: [object(1)], items: [] }] },
    { title: "DAS HAUS AN", dest: [1], items: [] },
    { title: "Der Wald", dest: [2], items: [] },
    { title: "Fort", dest: null, items: [] },
    { title: "Ende", dest: [3], items: [] },
    { title: "Der Ausflug", dest: [3], items: [] },
    { title: "Anfang", dest: [0], items: [] },
  ];
  const document = {
    getOutline: async () => outline,
    getDestination: async (name: string) => (name === "part" ? [object(0)] : null),
    getPageIndex: async ({ num }: { num: number }) => num,
  } as unknown as PDFDocumentProxy;
  expect(await pdfOutlineToc(document, text, starts)).toEqual([
    { title: "Erster Teil", level: 1, charOffset: starts[0] },
    { title: "Das Haus", level: 2, charOffset: text.indexOf("Das Haus") },
    { title: "DAS HAUS AN", level: 1, charOffset: text.indexOf("das Haus an") },
    { title: "Der Wald", level: 1, charOffset: starts[2] },
    { title: "Fort", level: 1 },
    { title: "Ende", level: 1, charOffset: text.indexOf("Ende") },
    { title: "Der Ausflug", level: 1, charOffset: text.indexOf("Der Aus") },
    { title: "Anfang", level: 1, charOffset: 0 },
  ]);
  const damaged = { ...document, getOutline: () => Promise.reject(new Error("damaged")) } as PDFDocumentProxy;
  expect(await pdfOutlineToc(damaged, text, starts)).toBeUndefined();
});
