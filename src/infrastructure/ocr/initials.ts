import { contextOf } from "./contextOf.ts";
import type { StraightBox } from "./straightPages.ts";
import { takeConnected } from "./textRegions.ts";
import type { Box } from "./workerMessages.ts";

// All in heights of a line.
/** Text is at least so wide. What is less wide is a letter, or a part of one. */
const LEAST_TEXT = 3;
const LEAST_INDENT = 1.2;
const LEAST_INITIAL = 1.8;
const LARGEST_INITIAL = 8;
/** How far an initial may reach beyond the lines beside it. */
const WIDE_LETTER = 1.5;
/** How far below a line the next one may begin. */
const LINE_DISTANCE = 2.5;
/** How high a capital is beside the letters of a line, and how far its middle is above theirs. */
const CAPITAL = 0.75;
const RAISED = 0.12;
const GAP = 0.08;

/** How far the pixels of a letter are mixed to find it. */
const SOFT = 0.04;

/**
 * How many lines around an initial are looked at: enough to get past it, and to find where lines begin. Other columns
 * have some too.
 */
const LINES_AROUND = 16;
/** The shares of pixels that are darker than the ink, and than the paper. */
const INK = 0.02;
const PAPER = 0.7;
/** The least difference between ink and paper. With less, there is nothing but paper. */
const LEAST_CONTRAST = 60;
/** The least height of quotation marks, beside that of an initial. What is lower is a speck. */
const MARK = 0.1;
/** How many pixels wide the edge of a letter is, which is paler than its ink. */
const BLUR = 2;

interface Edges {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

const NOTHING: Edges = { left: 0, top: 0, right: 0, bottom: 0 };

/**
 * The large first letter of a chapter stands beside several lines, and belongs to the first one. It is drawn anew in front
 * of that, as small as the other letters.
 */
export function shrinkInitials(canvas: OffscreenCanvas, page: readonly StraightBox[]): StraightBox[] {
  const texts = page.filter(({ width, height }) => width > LEAST_TEXT * height).sort((a, b) => a.y - b.y);
  let boxes = [...page];
  for (const [at, text] of texts.entries()) {
    const column = texts
      .slice(at + 1, at + 1 + LINES_AROUND)
      .filter(({ x, y, width }) => y > text.y + text.height / 2 && x < text.x + text.width && x + width > text.x);
    const [below] = column;
    const { height } = text;
    if (!below || text.x - below.x > height / 2 || below.y - text.y > LINE_DISTANCE * height) continue;
    const indent = (below.x - Math.min(...column.map(({ x }) => x))) / height;
    if (indent < LEAST_INDENT || indent > LARGEST_INITIAL) continue;
    const end = column.findIndex(({ x }) => Math.abs(x - below.x) > height / 2);
    const beside = column.slice(0, end < 0 ? 1 : end);
    const bottom = beside.at(-1)!.y + WIDE_LETTER * height;
    const initial = shrinkInitial(canvas, text, {
      left: below.x - (indent + 1) * height,
      top: text.y - height / 2,
      right: below.x + WIDE_LETTER * height,
      bottom,
    });
    if (!initial) continue;
    const isPart = ({ x, y, width }: StraightBox) =>
      x + width / 2 < initial.end && x > below.x - (indent + 1) * height && y > text.y - height && y < bottom;
    boxes = boxes
      .filter((box) => box === text || beside.includes(box) || !isPart(box))
      .map((box) => {
        if (box === text) return startingAt(box, initial.start);
        return beside.includes(box) ? startingAt(box, Math.max(box.x, initial.end)) : box;
      });
  }
  return boxes;
}

/** Draws an initial as small as the other letters. Gives where it begins now, and where it ended. */
function shrinkInitial(
  canvas: OffscreenCanvas,
  line: StraightBox,
  { left, top, right, bottom }: Edges,
): { start: number; end: number } | undefined {
  const { height } = line;
  const [middleX, middleY] = [line.x + line.width / 2, line.y + line.height / 2];
  const x = Math.max(0, Math.round(left + line.region.x - middleX));
  const y = Math.max(0, Math.round(top + line.region.y - middleY + line.slope * (left - middleX)));
  const [width, tall] = [Math.round(right - left), Math.round(bottom - top)];
  const context = contextOf(canvas);
  const found = findInitial(softPixels(canvas, { x, y, width, height: tall }, height * SOFT));
  // What begins below the middle of the line is of the next one.
  if (!found || found.top > height || heightOf(found) < LEAST_INITIAL * height) return undefined;

  const [inkWidth, inkHeight] = [found.right - found.left, heightOf(found)];
  const letter = new OffscreenCanvas(inkWidth, inkHeight);
  contextOf(letter).drawImage(canvas, -x - found.left, -y - found.top);
  context.fillStyle = found.paper;
  context.fillRect(x + found.left - BLUR, y + found.top - BLUR, inkWidth + 2 * BLUR, inkHeight + 2 * BLUR);
  const scale = (CAPITAL * height) / inkHeight;
  const start = left + found.next - GAP * height - inkWidth * scale;
  const middle = line.region.y + line.slope * (start - middleX) - RAISED * height;
  context.drawImage(
    letter,
    start + line.region.x - middleX,
    middle - (inkHeight * scale) / 2,
    inkWidth * scale,
    inkHeight * scale,
  );
  return { start, end: left + found.right };
}

/** A part of the page with blurred pixels: its grain would tie letters to those of the next line. */
function softPixels(canvas: OffscreenCanvas, { x, y, width, height }: Box, blur: number): ImageData {
  const context = contextOf(new OffscreenCanvas(width, height));
  context.filter = `blur(${blur}px)`;
  context.drawImage(canvas, -x, -y);
  return context.getImageData(0, 0, width, height);
}

function startingAt(box: StraightBox, x: number): StraightBox {
  const width = box.x + box.width - x;
  const shift = x + width / 2 - (box.x + box.width / 2);
  const region = { ...box.region, x: box.region.x + shift, y: box.region.y + box.slope * shift };
  return { ...box, x, width, region };
}

interface Initial extends Edges {
  /** Where the letter after the initial begins. */
  next: number;
  paper: string;
}

/** The highest connected ink of a picture, with quotation marks in front of it. */
export function findInitial({ data, width, height }: ImageData): Initial | undefined {
  const greens = data.filter((_, at) => at % 4 === 1);
  const sorted = greens.toSorted();
  const [ink = 0, paper = 0] = [INK, PAPER].map((share) => sorted[Math.floor(sorted.length * share)]);
  if (paper - ink < LEAST_CONTRAST) return undefined;
  const isInk = Uint8Array.from(greens, (green) => (green < (ink + paper) / 2 ? 1 : 0));
  const parts: Edges[] = [];
  for (let start = isInk.indexOf(1); start >= 0; start = isInk.indexOf(1, start)) {
    parts.push(edgesOf(takeConnected(isInk, width, start), width));
  }
  // The shadow at the edge of a sheet is higher.
  const whole = parts.filter(({ left, top, bottom }) => left > 0 && top > 0 && bottom < height);
  const tallest = whole.reduce((most, part) => (heightOf(part) > heightOf(most) ? part : most), NOTHING);
  const beside = whole.filter(
    (part) => part.top < (tallest.top + tallest.bottom) / 2 && heightOf(part) > heightOf(tallest) * MARK,
  );
  const marks = beside.filter((part) => part.right <= tallest.left);
  const letters = beside.filter((part) => part.left >= tallest.right);
  return {
    ...tallest,
    left: Math.min(tallest.left, ...marks.map((mark) => mark.left)),
    next: letters.length > 0 ? Math.min(...letters.map((letter) => letter.left)) : tallest.right,
    paper: `rgb(${paper} ${paper} ${paper})`,
  };
}

function edgesOf(pixels: readonly number[], width: number): Edges {
  const edges = { left: width, top: Infinity, right: 0, bottom: 0 };
  for (const at of pixels) {
    const x = at % width;
    const y = (at - x) / width;
    edges.left = Math.min(edges.left, x);
    edges.right = Math.max(edges.right, x + 1);
    edges.top = Math.min(edges.top, y);
    edges.bottom = Math.max(edges.bottom, y + 1);
  }
  return edges;
}

const heightOf = ({ top, bottom }: Edges) => bottom - top;
