import { expect, test } from "vitest";
import { authorsText } from "./authorsMarks.ts";
import { splitSentences } from "./sanitizeSentence.ts";

test("a mark that is written by its name or number is cut and shown like the mark itself", () => {
  const written =
    "&quot;What do you want?&quot; he asked. &ldquo;Only 8&frac12; &mdash; no more.&#8221; &quot;R&amp;D!&quot;";
  const sentences = splitSentences(written).map(authorsText);
  expect(sentences).toEqual(['"What do you want?" he asked. ', "“Only 8½ — no more.” ", '"R&D!"']);
});
