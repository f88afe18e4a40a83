import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { openOcrForLanguage } from "#core/text/ocr/openOcrForLanguage.ts";
import { type InkPoint, strokeBounds } from "../ink/strokes.ts";

export type Handwriting = readonly (readonly InkPoint[])[];

/** The line height, in pixels, at which handwriting is recognised best. */
const HANDWRITING_LINE_PX = 48;
const HANDWRITING_PAD_PX = 24;
/** The pen's width on the sheet. */
const HANDWRITING_STROKE = 1.6;

/** What was written, without the marks that a shaky pen leaves around it. */
export async function recognizeHandwriting(strokes: Handwriting, language: string): Promise<string> {
  if (strokes.length === 0) return "";
  const session = await openOcrForLanguage(language);
  const canvas = rasterizeHandwriting(strokes);
  const raw = (await session.recognizeLine(canvas)).map(({ text }) => text);
  const out = raw.join(" ").replace(/^[^\p{L}\p{N}]+|[^\p{L}\p{M}\p{N}]+$/gu, "");
  clientLogger.info("[recall] recognized", {
    lang: language,
    strokes: strokes.length,
    points: strokes.flat().length,
    canvas: [canvas.width, canvas.height],
    raw,
    out,
  });
  return out;
}

function rasterizeHandwriting(strokes: Handwriting): HTMLCanvasElement {
  const { l: left, t: top, w, h } = strokeBounds(strokes.flat());
  const scale = HANDWRITING_LINE_PX / Math.max(1, h);
  const canvas = document.createElement("canvas");
  canvas.width = Math.ceil(Math.max(1, w) * scale) + 2 * HANDWRITING_PAD_PX;
  canvas.height = HANDWRITING_LINE_PX + 2 * HANDWRITING_PAD_PX;
  const context = canvas.getContext("2d");
  if (!context) return canvas;
  context.fillStyle = "white";
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.lineWidth = HANDWRITING_STROKE * scale;
  context.lineCap = "round";
  context.lineJoin = "round";
  for (const points of strokes) {
    context.beginPath();
    for (const { x, y } of points) {
      context.lineTo(HANDWRITING_PAD_PX + (x - left) * scale, HANDWRITING_PAD_PX + (y - top) * scale);
    }
    context.stroke();
  }
  return canvas;
}
