/*
 * Hands already parsed books to the worker's message handler and checks, by the answers it posts,
 * its limits on length, lines and chapters.
 */
import { expect, test } from "vitest";
import { MAX_UPLOAD_BYTES } from "./fileTypes.ts";
import { answerImportMessage, type ImportedBook } from "./importMessages.ts";
import type { ParsedBook } from "./parsedBook.ts";

/** The name of the error, or the book. */
async function read(parsed: ParsedBook): Promise<string | ImportedBook | undefined> {
  let result: string | ImportedBook | undefined;
  // Failures are posted, not thrown, so both outcomes arrive here; stages and text bytes are
  // passed over.
  await answerImportMessage({ kind: "parsed", parsed }, (answer) => {
    if (answer.kind === "error" && "name" in answer) result = answer.name;
    if (answer.kind === "done" && "book" in answer) result = answer.book;
  });
  return result;
}

test("a small file that unpacks to more than a window can hold is refused, or its contents are cut short", async () => {
  expect(await read({ text: "a".repeat(MAX_UPLOAD_BYTES + 1) })).toBe("UnpackedTooLargeError");
  // These 20,000,002 characters stay below the length limit of 104,857,600, so the line count, one
  // above 10,000,000, decides.
  expect(await read({ text: "a\n".repeat(10_000_001) })).toBe("Error");
  const toc = Array(200_000).fill({ title: "The Sea", level: 1, charOffset: 0 });
  expect(await read({ text: "The Sea\n\nIt is deep.", toc })).toMatchObject({ toc: { length: 100_000 } });
});
