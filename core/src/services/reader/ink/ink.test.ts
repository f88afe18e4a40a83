import { expect, test } from "vitest";
import type { InkMark } from "#core/data/backend/records/ink.ts";
import { enrichText } from "#core/text/enrichment/enrichText.ts";
import { buildPage, type Page } from "#core/text/pages/pages.ts";
import {
  applyDisplayRangeToMark,
  endsOnPage,
  markQuoteText,
  markRangeWithDraft,
  nudgeRangeByAtoms,
  pointInRects,
  rangeAtoms,
  rangeEndAtPoint,
  touchesPage,
} from "./inkRange.ts";
import { inkWashesOfMark } from "./inkWashes.ts";
import { decodeStroke, encodeStroke, isInkTap, strokeSetOf } from "./strokes.ts";

test("a stored stroke comes back without drifting", () => {
  const origin = { x: 12.5, y: 40, unit: 35.6 };
  const points = Array.from({ length: 500 }, (_, at) => ({ x: at * 1.003, y: 40 + Math.sin(at) * 7 }));
  const back = decodeStroke(encodeStroke(points, origin), origin);
  const errors = back.map(({ x, y }, at) => Math.max(Math.abs(x - points[at]!.x), Math.abs(y - points[at]!.y)));
  expect(Math.max(...errors)).toBeLessThanOrEqual(0.005 * origin.unit + 1e-9);
});

/** The word boxes of "One two, three" on two lines. */
const atoms = [
  { l: 0, r: 30, t: 0, b: 20, s: 0, e: 3 },
  { l: 35, r: 65, t: 0, b: 20, s: 4, e: 7 },
  { l: 65, r: 68, t: 0, b: 20, s: 7, e: 8 },
  { l: 0, r: 50, t: 30, b: 50, s: 9, e: 14 },
];

test("a word that is broken over two lines counts once, where it begins", () => {
  const [one, , , three] = atoms;
  const rest = { ...three!, t: 60, b: 80 };
  expect(rangeAtoms([one!, three!, rest])).toEqual([one, three]);
});

test("the ends of a range move by words and signs, and never meet", () => {
  const two = { start: 4, end: 7 };
  expect(nudgeRangeByAtoms(atoms, two, "end", 1)).toEqual({ start: 4, end: 8 });
  expect(nudgeRangeByAtoms(atoms, two, "start", -1)).toEqual({ start: 0, end: 7 });
  expect(nudgeRangeByAtoms(atoms, two, "end", -1)).toBe(two);
  expect(rangeEndAtPoint(atoms, two, "end", { x: 300, y: 10 })).toEqual({ start: 4, end: 8 });
  expect(rangeEndAtPoint(atoms, two, "end", { x: 10, y: 900 })).toEqual({ start: 4, end: 14 });
  expect(rangeEndAtPoint(atoms, two, "start", { x: 10, y: 40 })).toBe(two);
  expect(rangeEndAtPoint(atoms, two, "start", { x: 300, y: -9 })).toEqual({ start: 0, end: 7 });
  // A mark may reach beyond the last word.
  for (const end of [14, 15])
    expect(nudgeRangeByAtoms(atoms, { start: 0, end }, "end", -1)).toEqual({ start: 0, end: 8 });
});

test("a pen that hardly moves taps, and a tap is on a mark where one of its lines is", () => {
  const moved = (distance: number, points = 2) =>
    Array.from({ length: points }, (_, at) => ({ x: (distance * at) / (points - 1), y: 0 }));
  expect([moved(0), moved(2), moved(100), moved(0, 500), []].map(isInkTap)).toEqual([true, true, false, false, false]);
  const lines = [
    { x: 100, y: 0, w: 200, h: 20 },
    { x: 0, y: 30, w: 50, h: 20 },
  ];
  const taps = [
    { x: 100, y: 20 },
    { x: 20, y: 40 },
    { x: 20, y: 10 },
    { x: 200, y: 40 },
    { x: 200, y: 25 },
  ];
  expect(taps.map((tap) => pointInRects(lines, tap))).toEqual([true, true, false, false, false]);
});

test("a note beside a mark quotes the sentence that the mark begins in, or its own words on another page", () => {
  const sentences = [...enrichText("Der Regen fiel. Es war kalt.", { stored: [], manual: [] })]
    .flat()
    .map((sentence, sentenceIdx) => ({ ...sentence, sentenceIdx, contentHash: "h", pageNumber: 1 }));
  const page = buildPage(1, sentences, 20);
  expect(markQuoteText({ rawStart: 19, exact: "war" }, page)).toBe("Es war kalt.");
  expect([
    markQuoteText({ rawStart: 99, exact: "war" }, page),
    markQuoteText({ rawStart: 19, exact: "war" }, null),
  ]).toEqual(["war", "war"]);
});

test("a mark that goes on on the next page keeps its end when its beginning is moved, and the other way round", () => {
  const sentences = [...enrichText("Der Regen fiel. Es war kalt.", { stored: [], manual: [] })]
    .flat()
    .map((sentence, sentenceIdx) => ({ ...sentence, sentenceIdx, contentHash: "h", pageNumber: sentenceIdx + 1 }));
  const page = buildPage(1, sentences.slice(0, 1), 20);
  const mark = { rawStart: 4, rawEnd: 22, exact: "Regen fiel. Es war" } as InkMark;
  const moved = applyDisplayRangeToMark(mark, page, { start: 0, end: page.displayText.length });
  // The mark's text stays, too, since only a part of it is on this page.
  expect(moved).toEqual({ rawStart: 0, rawEnd: 22, exact: mark.exact });
  // A mark that ends with the page, or begins with the next one, is on that page alone.
  const next = buildPage(2, sentences.slice(1), 20);
  const shorter = applyDisplayRangeToMark(mark, next, { start: 0, end: 2 });
  expect(shorter).toEqual({ rawStart: 4, rawEnd: 18, exact: mark.exact });
  // While a mark is being dragged, only that one is drawn with its new range.
  const dragged = ["a", "b"].map((id) => markRangeWithDraft({ ...mark, id }, next, { id: "a", start: 0, end: 2 }));
  expect(dragged).toEqual([shorter, { ...mark, id: "b" }]);
  expect([touchesPage(mark, page), touchesPage(mark, next)]).toEqual([true, true]);
  const whole = [page, next].map(({ rawStart, rawEnd }) => ({ ...mark, rawStart, rawEnd }));
  expect(whole.map((it) => [touchesPage(it, page), touchesPage(it, next)])).toEqual([
    [true, false],
    [false, true],
  ]);
  expect(endsOnPage(whole[0]!, page)).toEqual({ start: true, end: true });
});

test("a highlight over the end of the page shows its first part there, and joins its lines", () => {
  const stroke = [
    { x: 0, y: 0 },
    { x: 5, y: 0.2 },
    { x: 10, y: 0 },
  ];
  const mark = { kind: "highlight", stroke: strokeSetOf([stroke], { x: 0, y: 0, unit: 1 }) } as InkMark;
  const page = { rawStart: 0, rawEnd: 60 } as Page;
  const rects = [
    { x: 100, y: 0, w: 200, h: 20 },
    { x: 0, y: 30, w: 200, h: 20 },
  ];
  const washes = inkWashesOfMark(mark, rects, page, { rawStart: 20, rawEnd: 100 });
  // Half of the stroke lies on the page: its second point is the end of the last line.
  expect(washes).toEqual([
    { d: "M105.3 9.3 L294.8 10.0", w: 15 },
    { d: "M5.3 40.0 L194.8 41.3", w: 15 },
  ]);
  // The rest of the highlight is on the next page.
  const next = { rawStart: 60, rawEnd: 120 } as Page;
  expect(inkWashesOfMark(mark, rects, next, { rawStart: 20, rawEnd: 100 }).map(({ d }) => d)).toEqual([
    "M105.3 11.3 L294.8 10.0",
    "M5.3 40.0 L194.8 39.3",
  ]);
  // Only highlights are filled.
  expect(inkWashesOfMark({ ...mark, kind: "underline" }, rects, page, { rawStart: 20, rawEnd: 100 })).toEqual([]);
});
