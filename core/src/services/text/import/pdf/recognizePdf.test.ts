/*
 * Checks which text recognizePdf settles on when a scan already came with some: what ocrPdf reads,
 * what was found before, or an error if neither gives anything. Each row replaces ocrPdf on the
 * platform, so no picture is read.
 */
import { expect, test, vi } from "vitest";
import { platform, setPlatform } from "#core/base/registry/platform.ts";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import { UnknownLanguageError } from "../../ocr/UnknownLanguageError.ts";
import { NoTextFoundError } from "../importErrors.ts";
import type { ParsedBook } from "../parsedBook.ts";
import { recognizePdf } from "./recognizePdf.ts";

/**
 * A function, so that the rejected promise arises only when ocrPdf is called, not while the table
 * is built.
 */
const unknown = () => Promise.reject(new UnknownLanguageError("it"));

// A string as the last value means that the book is returned with this text, an object that the
// promise is rejected with such an error. Text of nothing but white space counts as none on both
// sides.
test.each<[string, () => Promise<string>, string, string | object]>([
  ["takes the place of the page numbers that were found", async () => "Der Regen fiel.", "1 2 3", "Der Regen fiel."],
  ["leaves what was found, where the pictures say nothing", async () => " \n", "Ein Titel", "Ein Titel"],
  ["leaves what was found, where nobody reads its language", unknown, "Un titolo", "Un titolo"],
  ["is refused where nobody reads its language and nothing was found", unknown, " ", { name: "UnknownLanguageError" }],
  ["is refused where there is no text at all", async () => "", " ", new NoTextFoundError()],
])("a scan %s", async (_what, ocrPdf, found, expected) => {
  vi.spyOn(console, "info").mockReturnValue();
  installMemoryPlatform();
  // Has to follow installMemoryPlatform, since the spread copies whatever the platform is at that
  // moment.
  setPlatform({ ...platform, ocrPdf });
  const book = recognizePdf(new File(["%PDF"], "scan.pdf"), { text: found, title: "Scan" } as unknown as ParsedBook);
  if (typeof expected === "string") expect(await book).toMatchObject({ title: "Scan", text: expected });
  else await expect(book).rejects.toMatchObject(expected);
});
