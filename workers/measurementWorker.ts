import { type LayoutCursor, layoutNextLineRange, prepareWithSegments, setLocale } from "@chenglou/pretext";
import { fontLoader } from "#core/text/pagination/fontLoader.ts";
import {
  type FromMeasurementWorker,
  fillPages,
  type PageMetrics,
  type PrepareParagraph,
  type ToMeasurementWorker,
} from "#core/text/pagination/measurementMessages.ts";

const { fonts } = self as unknown as { fonts: FontFaceSet };
let metrics: PageMetrics;
let loadFonts: ReturnType<typeof fontLoader>;
let font: string;

self.onmessage = async ({ data }: MessageEvent<ToMeasurementWorker>) => {
  const answer = await answerTo(data).catch((error: unknown) => ({ kind: "error" as const, message: String(error) }));
  self.postMessage(answer);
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
  await prepareFont(message.paragraphs.flat());
  return { kind: "measured", pages: fillPages(message, metrics, prepareParagraph) };
}

/** A worker's canvas goes on without the files that were missing when it first saw a font, unless the font's name changes. */
async function prepareFont(texts: readonly string[]): Promise<void> {
  if (!(await loadFonts(texts))) return;
  const loaded = [...fonts].filter(({ status }) => status === "loaded");
  font = `${metrics.font}, "${loaded.length} files"`;
}

const prepareParagraph: PrepareParagraph = (sentences) => {
  let text = "";
  const starts: number[] = [];
  /** Without the blank behind the sentence, which takes no room. */
  const ends: number[] = [];
  for (const sentence of sentences) {
    const shown = collapseBlanks(sentence);
    starts.push(text.length);
    text += /(?:^|[ \n])$/.test(text) ? shown.trimStart() : shown;
    ends.push(text.trimEnd().length);
  }
  const prepared = prepareWithSegments(text, font, { whiteSpace: text.includes("\n") ? "pre-wrap" : "normal" });
  const segmentStarts = [0];
  let segmentStart = 0;
  for (const segment of prepared.segments) {
    segmentStart += segment.length;
    segmentStarts.push(segmentStart);
  }

  return (from, isIndented, room) => {
    const segmentIndex = segmentStarts.indexOf(starts[from] as number);
    // Where no line may end, no segment begins either.
    if (segmentIndex < 0) return prepareParagraph(sentences.slice(from))(0, isIndented, room);
    const lines: number[] = [];
    let cursor: LayoutCursor = { segmentIndex, graphemeIndex: 0 };
    for (let lineCount = 0; ; lineCount += 1) {
      const reached = (segmentStarts[cursor.segmentIndex] as number) + cursor.graphemeIndex;
      while ((ends[from + lines.length] ?? Number.POSITIVE_INFINITY) <= reached) lines.push(lineCount);
      if (lineCount === room || from + lines.length === sentences.length) return lines;
      const indent = isIndented && lineCount === 0 ? metrics.indent : 0;
      const line = layoutNextLineRange(prepared, metrics.maxWidth - indent, cursor);
      if (!line) return lines;
      cursor = line.end;
    }
  };
};

/** As the page does it. */
function collapseBlanks(text: string): string {
  return text.replace(/[ \t\f\r]+/g, " ").replace(/ ?\n ?/g, "\n");
}
