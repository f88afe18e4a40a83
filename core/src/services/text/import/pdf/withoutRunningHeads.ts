import { quantile } from "../../lineText.ts";
import { isChapterLabel } from "../chapterStart.ts";
import type { PdfLine } from "./pdfLine.ts";
import { type EdgeLine, isSameLine, pageNumbersOf, recurs } from "./recurs.ts";

/** A head is looked for on the pages before and after, also on the next but one: those of left and right pages may differ. */
const NEIGHBOURS = [-1, 1, -2, 2];
const MOST_LINES = 3;
/** So many pieces may be dropped at each edge of a page, as each line of a head may be in several. */
const MOST_PIECES = 8;
/** If more of a document's letters stand in its heads, it is a form or a diary, whose pages repeat more than those. */
const MOST_DROPPED = 0.5;
const LONGEST_HEAD = 200;
/** What is set larger than the text is a title, though "Chapter 2" may stand where "Chapter 1" stood. */
const TITLE_SIZE = 1.15;
/** So many of the lines at one place must recur. Fewer lines of the text resemble one another by chance. */
const RUNNING_SHARE = 0.5;
/** Heads stand further from the text than its lines from one another, at least by this factor. */
const HEAD_GAP = 1.2;
/** So many of the pages between the first and the last head have one, too. Tables and programs continue on fewer. */
const PAGES_SHARE = 0.3;
const FEWEST_PAGES = [3, 5] as const;
const NUMBER_ALONE = /^[^\p{L}\p{N}]*(?:\d+|[ivxlc]+)[^\p{L}\p{N}]*$/u;

/**
 * The pages without the lines above and below their text. A line goes only where most pages have such a one: notes and
 * sentences may begin with a number as well, and what is dropped here is lost.
 */
export function withoutRunningHeads(pages: readonly PdfLine[][]): PdfLine[][] {
  const lines = pages.flat();
  const textSize = quantile(
    lines.map(({ size }) => size),
    0.5,
  );
  let shown: ReadonlyMap<string, number> | undefined;
  const timesShown = (letters: string) => {
    shown ??= countEach(lines.map(lettersOf));
    return shown.get(letters) ?? 0;
  };
  const step = quantile(pages.flatMap(stepsOf), 0.5);
  const dropped = new Map<PdfLine, EdgeLine>();
  /** By how much the printed page numbers are ahead of the pages. */
  const shifts = new Set<number>();
  const hasPageNumber = (edge: EdgeLine) => pageNumbersOf(edge).some(({ shift }) => shifts.has(shift));
  /** "Sonnet 18", where the pages have numbers of their own. */
  const isNumberedTitle = (edge: EdgeLine) =>
    edge.isTop && shifts.size > 0 && isChapterLabel(edge.line.text) && !hasPageNumber(edge);
  const edgesOf = (isTop: boolean) =>
    pages.flatMap((page, at): EdgeLine[] => {
      const line = edgeLine(page, isTop, dropped);
      const isSmall = line && line.size <= TITLE_SIZE * textSize && line.text.length <= LONGEST_HEAD;
      return isSmall ? [{ line, page: at, isTop }] : [];
    });
  const clear = (place: EdgeLine[]) => {
    const byPage = new Map(place.map((edge) => [edge.page, edge]));
    const neighboursOf = ({ page }: EdgeLine) => NEIGHBOURS.flatMap((distance) => byPage.get(page + distance) ?? []);
    const hasSameLine = (edge: EdgeLine) => neighboursOf(edge).some((other) => isSameLine(edge, other));
    const textsHere = countEach(place.map(({ line }) => line.text));
    const isRepeated = ({ line }: EdgeLine) => (textsHere.get(line.text) ?? 0) > 1 && /\p{L}/u.test(line.text);
    const recurring = new Set(
      place.filter(
        (edge) =>
          (isRepeated(edge) || !isNumberedTitle(edge)) && neighboursOf(edge).some((other) => recurs(edge, other)),
      ),
    );
    if (recurring.size === 0 || recurring.size < place.length * RUNNING_SHARE) return;
    const isOnMostPages = place.filter(hasSameLine).length >= Math.max(FEWEST_PAGES[0], pages.length * RUNNING_SHARE);
    const areNumbers = place.every(({ line }) => NUMBER_ALONE.test(line.text));
    if (!areNumbers && !isOnMostPages && !standsApart(place, pages, step)) return;
    const numbers = [...recurring].flatMap(pageNumbersOf);
    for (const [shift, times] of countEach(numbers.map(({ shift }) => shift))) if (times > 1) shifts.add(shift);
    const labels = countEach([...recurring].map(labelOf));
    const isLabelled = (edge: EdgeLine) => labelOf(edge) !== undefined && labels.has(labelOf(edge));
    const timesHere = countEach(place.map(({ line }) => lettersOf(line)));
    const isTitleOfText = ({ line, isTop }: EdgeLine) =>
      isTop && timesShown(lettersOf(line)) > (timesHere.get(lettersOf(line)) ?? 0);
    const isHead = [hasPageNumber, isRepeated, isLabelled, isTitleOfText];
    for (const edge of place) {
      if (recurring.has(edge) || isHead.some((tells) => tells(edge))) dropped.set(edge.line, edge);
    }
  };

  for (let before = -1, round = 0; round < MOST_PIECES && dropped.size > before; round += 1) {
    before = dropped.size;
    for (const isTop of [false, true]) placesOf(edgesOf(isTop)).forEach(clear);
  }
  for (const edge of textAmong([...dropped.values()], lines)) if (!hasPageNumber(edge)) dropped.delete(edge.line);
  // Where a page is short or begins a chapter, its number may stand elsewhere.
  for (const edge of [...edgesOf(true), ...edgesOf(false)]) {
    if (NUMBER_ALONE.test(edge.line.text) && hasPageNumber(edge)) dropped.set(edge.line, edge);
  }
  return pages.map((page) => page.filter((line) => !dropped.has(line)));
}

/** The lines that were taken for heads, but go on further into the page than those do. */
function textAmong(heads: readonly EdgeLine[], lines: readonly PdfLine[]): readonly EdgeLine[] {
  const lettersIn = (some: readonly PdfLine[]) => some.reduce((sum, line) => sum + lettersOf(line).length, 0);
  if (lettersIn(heads.map(({ line }) => line)) > MOST_DROPPED * lettersIn(lines)) return heads;
  const edges = Map.groupBy(heads, ({ page, isTop }) => (isTop ? page : -1 - page));
  return [...edges.values()]
    .filter((edge) => new Set(edge.map(({ line }) => Math.round(line.height))).size > MOST_LINES)
    .flat();
}

function edgeLine(
  page: readonly PdfLine[],
  isTop: boolean,
  dropped: ReadonlyMap<PdfLine, EdgeLine>,
): PdfLine | undefined {
  let edge: PdfLine | undefined;
  for (const line of page) {
    if (dropped.has(line)) continue;
    if (!edge || (isTop ? line.height < edge.height : line.height > edge.height)) edge = line;
  }
  return edge;
}

/** Whether the lines at one place are no part of the text. Programs and captions may all begin alike as well. */
function standsApart(place: readonly EdgeLine[], pages: readonly PdfLine[][], step: number): boolean {
  const numbers = place.map(({ page }) => page).sort((a, b) => a - b);
  const span = (numbers.at(-1) ?? 0) - (numbers[0] ?? 0) + 1;
  const [fewest, enough] = FEWEST_PAGES;
  if (place.length < Math.min(enough, Math.max(fewest, pages.length - 1)) || place.length < PAGES_SHARE * span) {
    return false;
  }
  const gaps = place.map(({ line, page }) => gapBeside(line, pages[page] ?? []));
  return quantile(gaps, 0.5) >= HEAD_GAP * step;
}

/** How far each line of a page stands below the one before. */
function stepsOf(page: readonly PdfLine[]): number[] {
  return page.slice(1).flatMap(({ position }, at) => Math.max(0, position - (page[at]?.position ?? 0)) || []);
}

/** How far the nearest line above or below one is. */
function gapBeside(line: PdfLine, page: readonly PdfLine[]): number {
  const distances = page.map(({ height }) => Math.abs(height - line.height));
  return distances.reduce(
    (least, distance) => (distance > line.size / 2 ? Math.min(least, distance) : least),
    Number.POSITIVE_INFINITY,
  );
}

/** The lines that stand at the same height. */
function placesOf(edges: readonly EdgeLine[]): EdgeLine[][] {
  const places: EdgeLine[][] = [];
  for (const edge of edges.toSorted((a, b) => a.line.height - b.line.height)) {
    const first = places.at(-1)?.[0];
    if (first && edge.line.height - first.line.height <= first.line.size / 2) places.at(-1)?.push(edge);
    else places.push([edge]);
  }
  return places;
}

/** "Chapter" in "Chapter 3. Ships". */
const labelOf = ({ line }: EdgeLine) => /^\p{L}+(?=\s\d)/u.exec(line.text)?.[0];
const lettersOf = ({ text }: PdfLine) => text.replace(/\P{L}+/gu, "").toLowerCase();

function countEach<Key>(keys: readonly Key[]): Map<Key, number> {
  const counts = new Map<Key, number>();
  for (const key of keys) counts.set(key, (counts.get(key) ?? 0) + 1);
  return counts;
}
