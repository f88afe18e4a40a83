import { env } from "onnxruntime-web";
import { handleOcrRequest, type OcrReader } from "./handleOcrRequest.ts";
import { PaddleService } from "./paddleService.ts";
import type { OcrReply, OcrRequest } from "./workerMessages.ts";

/** Bundled by itself into the asset pack, with the inference runtime's loader in it. */
const runtime = {
  load(base: string, wasm: ArrayBuffer, threads: number): void {
    env.wasm.wasmBinary = wasm;
    env.wasm.wasmPaths = `${base}ort/`;
    env.wasm.numThreads = threads;
    env.logLevel = "error";
  },
  createReader: async (models: Parameters<typeof PaddleService.create>[0]): Promise<OcrReader> => {
    const service = await PaddleService.create(models);
    const checked = async <Result>(work: Promise<Result>) => {
      const result = await work;
      service.throwFailure();
      return result;
    };
    return {
      detect: async (canvas, maxSideLength) =>
        (await checked(service.detect(canvas as never, { maxSideLength }))).boxes,
      readPage: async (canvas) => (await checked(service.recognize(canvas as never, { noCache: true }))).lines,
      readBoxes: (canvas, boxes) => checked(service.readBoxes(canvas, boxes)),
      destroy: () => service.destroy(),
    };
  },
};

self.onmessage = async ({ data: { id, ...request } }: MessageEvent<OcrRequest & { id: number }>) => {
  let reply: OcrReply;
  try {
    reply = { id, ok: true, ...(await handleOcrRequest(request, runtime)) };
  } catch (error) {
    reply = { id, ok: false, error: error instanceof Error ? error.message : String(error) };
  }
  self.postMessage(reply);
};
