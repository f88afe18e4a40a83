// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { enrichText } from "#core/text/enrichment/enrichText.ts";
import { displayOffsetOfPoint } from "#core/text/pages/pageGeometry.ts";
import { buildPage } from "#core/text/pages/pages.ts";
import { inkMarkFromStroke } from "./inkMarkFromStroke.ts";

const TEXT = "Es war kalt. Im Wald am See.";

test("a mark is tied to its words in the book, and its stroke to their line, whatever the page looks like", () => {
  const sentences = [...enrichText(TEXT, { stored: [], manual: [] })]
    .flat()
    .map((sentence, sentenceIdx) => ({ ...sentence, sentenceIdx, contentHash: "h", pageNumber: sentenceIdx + 1 }));
  const page = buildPage(2, sentences.slice(1), 20);
  const root = document.createElement("p");
  root.textContent = page.displayText;
  // All text is on one line, and all characters are equally wide.
  vi.spyOn(Range.prototype, "getClientRects").mockImplementation(function (this: Range) {
    const from = displayOffsetOfPoint(root, this.startContainer, this.startOffset);
    const to = displayOffsetOfPoint(root, this.endContainer, this.endOffset);
    return [new DOMRect(from * 10, 100, (to - from) * 10, 20)] as unknown as DOMRectList;
  });
  const draw = (...points: [x: number, y: number][]) =>
    inkMarkFromStroke(
      points.map(([x, y]) => ({ x, y })),
      { root, origin: new DOMRect(0, 100), lineHeight: 25 },
      page,
      { bookId: "b", lang: "de", tool: "pen", color: "#c0392b" },
    );
  const at = (word: string) => [TEXT.indexOf(word), TEXT.indexOf(word) + word.length];
  const [rawStart, rawEnd] = at("Wald");
  const [rawStart2, rawEnd2] = at("See");
  const common = { bookId: "b", tool: "pen", color: "#c0392b", rawStart, rawEnd, exact: "Wald", pad: null };
  expect(draw([30, 25], [70, 25])).toMatchObject({
    ...common,
    kind: "underline",
    rawStart2: null,
    rawEnd2: null,
    stroke: { v: 1, strokes: [{ pts: [0, 100, 160, 0] }] },
  });
  expect(draw([50, 10], [130, 40])).toMatchObject({ ...common, kind: "link", rawStart2, rawEnd2 });
  expect(draw([50, 10])).toBeNull();
  vi.restoreAllMocks();
});
