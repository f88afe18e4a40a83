import { findLines } from "./findLines.ts";
import { openPipeline, type Pipeline } from "./paddlePipeline.ts";
import type { OcrAnswer, OcrReply, OcrRequest } from "./workerMessages.ts";

/** Bundled by itself into the asset pack, with the inference runtime's loader in it. */
let pipeline: Pipeline = {};

// All pixels are read back here. Canvases on the graphics card are slow at that, and hold up the window's own drawing.
const { getContext } = OffscreenCanvas.prototype;
OffscreenCanvas.prototype.getContext = function (this: OffscreenCanvas, kind: "2d") {
  return getContext.call(this, kind, { willReadFrequently: true });
} as typeof getContext;

async function answer(request: OcrRequest): Promise<OcrAnswer> {
  if (request.type === "open") {
    pipeline = await openPipeline(request.base, request.runtime, request.model);
    return {};
  }
  const { detect, read } = pipeline;
  if (request.type === "find" && detect) return { lines: await findLines(request.image, request.isSample, detect) };
  if (request.type === "read" && read) return { line: await read(request.image, request.isUpsideDown) };
  throw new Error(`not opened to ${request.type}`);
}

self.onmessage = async ({ data: { id, ...request } }: MessageEvent<OcrRequest & { id: number }>) => {
  let reply: OcrReply;
  try {
    reply = { id, ok: true, ...(await answer(request)) };
  } catch (error) {
    reply = { id, ok: false, error: error instanceof Error ? error.message : String(error) };
  }
  self.postMessage(reply, { transfer: "lines" in reply && reply.lines ? reply.lines.map(({ image }) => image) : [] });
};
