/*
 * Checks on a small text which stretch `findPlainText` returns. No case has a heading before text,
 * so nothing is drawn and an empty object can pass for the block.
 */
import { expect, test } from "vitest";
import { enrichText } from "../enrichment/enrichText.ts";
import { findPlainText } from "./findPlainText.ts";

test("a worker gets the text up to a heading in its midst, and whether it begins with a paragraph", () => {
  const text = "It rained all day. Nobody came.\n\nHe waited for her.\n\nPART TWO\n\nShe came.";
  // Without its first sentence the list starts amid a paragraph.
  const sentences = [...enrichText(text, { stored: [], manual: [] })].flat().slice(1);
  const metrics = { indent: 20, lineHeight: 30 } as Parameters<typeof findPlainText>[2];
  const found = [true, false].map((isContinued) => findPlainText(sentences, isContinued, metrics, {} as HTMLElement));
  expect(found.map((plain) => plain?.paragraphs.flat().filter(Boolean))).toEqual(
    Array(2).fill(["Nobody came.", "He waited for her."]),
  );
  // A continued paragraph begins at the edge; a new one gets the indent of 20.
  expect(found.map((plain) => plain?.beginning.indents)).toEqual([[], [20]]);
  const headings = sentences.filter(({ displayText }) => displayText.startsWith("PART"));
  expect(findPlainText(headings, false, metrics, {} as HTMLElement)).toBeUndefined();
});
