import { expect, test } from "vitest";
import { detectToc } from "./chapters/detectToc.ts";
import { parseFile } from "./import/parseFile.ts";
import { buildClassifiedParagraphsFromSentences } from "./paragraphs/classifiedParagraphs.ts";
import { indexSections } from "./search/indexSections.ts";
import { enrichText } from "./sentences/enrichText.ts";

/** A step that takes the square of a text's length would take minutes for these. */
test.each(["A", ".", "7", "\r", "&amp;", "<h2>1</h2>"])("a text of nothing but %j is read in no time", (piece) => {
  const source = `${"So it began. ".repeat(9)}\n\n${piece.repeat(300_000 / piece.length)} end`;
  for (const name of ["x.txt", "x.html"]) {
    const { text } = parseFile(name, new TextEncoder().encode(source));
    detectToc(text, null);
    const stored = [{ title: "", level: 1, charOffset: text.indexOf("\n\n") + 2 }];
    const sentences = [...enrichText(text, { stored, manual: [] })].flat();
    const paragraphs = buildClassifiedParagraphsFromSentences(sentences);
    const index = [...indexSections("en", sentences)];
    expect(paragraphs.length).toBeGreaterThan(0);
    expect(index.length).toBeGreaterThan(0);
  }
});
