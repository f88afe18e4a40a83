import { type LayoutCursor, layoutNextLineRange, prepareWithSegments, setLocale } from "@chenglou/pretext";
import { fontLoader } from "#core/text/pagination/fontLoader.ts";
import { type Inset, withoutSquares } from "#core/text/pagination/insets.ts";
import { type BreakLines, layOutParagraph } from "#core/text/pagination/layOutParagraph.ts";
import {
  type FromMeasurementWorker,
  fillPages,
  type PageMetrics,
  type PrepareParagraph,
  type ToMeasurementWorker,
} from "#core/text/pagination/measurementMessages.ts";
import { withScriptBorders } from "#core/text/pagination/scriptBorders.ts";
import { squareLines } from "#core/text/pagination/squareLines.ts";
import { type WordMeasures, wordLines } from "#core/text/pagination/wordLines.ts";

const { fonts } = self as unknown as { fonts: FontFaceSet };
let metrics: PageMetrics;
let loadFonts: ReturnType<typeof fontLoader>;
let font: string;
let measures: WordMeasures;
let prepareParagraph: PrepareParagraph | undefined;
const knownInsets = new Map<string, Inset>();
let answered = Promise.resolve();

/** Answers questions in their order, even if one of them has to wait for fonts. */
self.onmessage = ({ data }: MessageEvent<ToMeasurementWorker>) => {
  answered = answered
    .then(() => answerTo(data))
    .catch((error: unknown) => ({ kind: "error" as const, message: String(error) }))
    .then((answer) => self.postMessage(answer));
};

async function answerTo(message: ToMeasurementWorker): Promise<FromMeasurementWorker> {
  if (message.kind === "init") {
    metrics = message.metrics;
    for (const { family, source, descriptors } of message.fontFaces) {
      fonts.add(new FontFace(family, source, descriptors));
    }
    loadFonts = fontLoader(fonts, metrics.font);
    setLocale(metrics.language);
    await prepareFont(message.texts);
    return { kind: "ready" };
  }
  const { insets, paragraphs } = message;
  for (const [text, inset] of insets ?? []) knownInsets.set(text, inset);
  await prepareFont(insets ? paragraphs.flat().map(withoutSquares) : paragraphs.flat());
  prepareParagraph ??= layOutParagraph(
    metrics,
    insets
      ? squareLines(metrics.fontSize, knownInsets, measures.widthOf)
      : withScriptBorders(wordLines(measures, breakLines), measures.widthOf),
  );
  return { kind: "measured", pages: fillPages(message, metrics, prepareParagraph) };
}

/**
 * Loads the fonts for some texts, and gives the font another name when new files have come. Otherwise the canvas would
 * go on without them.
 */
async function prepareFont(texts: readonly string[]): Promise<void> {
  if (!(await loadFonts(texts))) return;
  const loaded = [...fonts].filter(({ status }) => status === "loaded");
  const name = `${metrics.font}, "${loaded.length} files"`;
  if (name === font) return;
  font = name;
  measures = measureWords();
  prepareParagraph = undefined;
}

/**
 * Each word is measured beside this character, as in running text. Alone, a word without a font that has its characters
 * would get wider boxes.
 */
const NEIGHBOUR = "\u00A0";

/**
 * After so many texts a new canvas is used, since it keeps each text that it has measured. All of them take more room
 * than a book.
 */
const TEXTS_PER_CANVAS = 4000;

function measureWords(): WordMeasures {
  let canvas = newCanvas();
  const neighbourWidth = canvas.measureText(NEIGHBOUR).width;
  let measured = 0;
  return {
    widthOf(text) {
      measured += 1;
      if (measured % TEXTS_PER_CANVAS === 0) canvas = newCanvas();
      return canvas.measureText(text + NEIGHBOUR).width - neighbourWidth;
    },
    cut: (word) => prepareWithSegments(word, font).segments,
  };
}

function newCanvas(): OffscreenCanvasRenderingContext2D {
  const canvas = new OffscreenCanvas(1, 1).getContext("2d") as OffscreenCanvasRenderingContext2D & { lang: string };
  // Some fonts draw the same characters differently in another language.
  canvas.lang = metrics.language;
  canvas.font = font;
  return canvas;
}

const graphemes = new Intl.Segmenter(undefined, { granularity: "grapheme" });

/** Breaks text in any script into lines. */
const breakLines: BreakLines = (text) => {
  const prepared = prepareWithSegments(text, font, { whiteSpace: text.includes("\n") ? "pre-wrap" : "normal" });
  const cursors = new Map<number, LayoutCursor>();
  const segmentStarts = [0];
  for (const [segmentIndex, segment] of prepared.segments.entries()) {
    const start = segmentStarts[segmentIndex] as number;
    cursors.set(start, { segmentIndex, graphemeIndex: 0 });
    segmentStarts.push(start + segment.length);
  }
  /** For the segments that are wider than a line: where each of their characters begins. */
  const graphemeStarts = new Map<number, number[]>();
  const placeOf = ({ segmentIndex, graphemeIndex }: LayoutCursor) => {
    const start = segmentStarts[segmentIndex] as number;
    if (graphemeIndex === 0) return start;
    const segment = prepared.segments[segmentIndex] as string;
    const starts = graphemeStarts.get(segmentIndex) ?? Array.from(graphemes.segment(segment), ({ index }) => index);
    graphemeStarts.set(segmentIndex, starts);
    return start + (starts[graphemeIndex] ?? segment.length);
  };
  return (start, width) => {
    const cursor = cursors.get(start);
    // A line that begins in the middle of a segment is measured as a text of its own.
    if (!cursor) return start + breakLines(text.slice(start))(0, width);
    const line = layoutNextLineRange(prepared, width, cursor);
    if (!line) return text.length;
    const end = placeOf(line.end);
    cursors.set(end, line.end);
    return end;
  };
};
