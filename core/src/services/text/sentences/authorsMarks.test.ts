import { expect, test } from "vitest";
import { authorsText, withAuthorsMarks } from "./authorsMarks.ts";
import { splitSentences } from "./sanitizeSentence.ts";

test("a mark that is written by its name or number is cut and shown like the mark itself", () => {
  const written =
    "&quot;What do you want?&quot; he asked. &ldquo;Only 8&frac12; &mdash; no more.&#8221; &quot;R&amp;D!&quot;";
  const sentences = splitSentences(written).map(authorsText);
  expect(sentences).toEqual(['"What do you want?" he asked. ', "“Only 8½ — no more.” ", '"R&D!"']);
});

test("a sign that takes more room in the book than on the page is shown as a plain one", () => {
  for (const [written, shown] of [
    ["Room 𝟏𝟐, he said — “no”.", "Room 12, he said — “no”."],
    ["🄰 or 🄱?", "A or B?"],
  ] as const) {
    const [sentence] = splitSentences(written);
    expect(authorsText(sentence!)).toBe(shown);
    expect(withAuthorsMarks(sentence!)).toHaveLength(sentence!.displayText.length);
  }
});

test("a sign that the reader has put in the place of a mark stays, and words are parted by plain blanks", () => {
  const [sentence] = splitSentences("Il\u00A0est ici — et elle aussi\u00A0!");
  expect(authorsText(sentence!)).toBe("Il est ici — et elle aussi\u00A0!");
  const [named] = splitSentences("Il&nbsp;est ici.");
  expect(authorsText(named!)).toBe("Il est ici.");
  // Some of them may have been bound to what is beside them.
  const bound = sentence!.displayText.replace("et elle", "et\u00A0elle");
  expect(withAuthorsMarks(sentence!, bound)).toBe("Il est ici — et\u00A0elle aussi\u00A0!");
  const corrected = { ...sentence!, displayText: sentence!.displayText.replace("-", ";") };
  expect(authorsText(corrected)).toBe("Il est ici ; et elle aussi\u00A0!");
});
