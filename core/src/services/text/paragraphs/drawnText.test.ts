import { expect, test } from "vitest";
import { enrichText } from "../enrichment/enrichText.ts";
import { withoutFillers } from "../sentences/authorsMarks.ts";
import { drawnTexts } from "./drawnText.ts";

test.each([
  [
    "its first line is indented by the page itself",
    "　　春眠不觉晓，\n　　处处闻啼鸟。",
    "春眠不觉晓，\n　　处处闻啼鸟。",
  ],
  [
    "the lines of a program stand in as they did",
    "\u00A0\u00A0if\n\u00A0\u00A0\u00A0left",
    "\u00A0\u00A0if\n\u00A0\u00A0\u00A0left",
  ],
  ["no line ends before a mark that has a blank", "« Oui ! » dit-il .", "«\u00A0Oui\u00A0!\u00A0» dit-il\u00A0."],
])("a paragraph as it is drawn: %s", (_what, text, drawn) => {
  const sentences = [...enrichText(text, { stored: [], manual: [] })].flat();
  const texts = drawnTexts(sentences);
  expect(withoutFillers(texts.join(""))).toBe(drawn);
  expect(texts.map(({ length }) => length)).toEqual(sentences.map(({ displayText }) => displayText.length));
});
