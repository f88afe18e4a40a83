import { env, InferenceSession } from "onnxruntime-web";
import { type Box, DetectionService, RecognitionService } from "ppu-paddle-ocr/web";
import { applyModelPatch } from "./applyModelPatch.ts";
import type { OcrModel, ReadLine } from "./workerMessages.ts";

/** In heights of a line. With less, letters are cut, and the recognizer no longer sees the blanks between words. */
const PADDING = { paddingVertical: 0.6, paddingHorizontal: 0.8 };

/** Either of them, as the model can. */
export interface Pipeline {
  detect?: (canvas: OffscreenCanvas, longestSide: number) => Promise<Box[]>;
  read?: (canvas: OffscreenCanvas, boxes: Box[]) => Promise<ReadLine>;
}

export async function openPipeline(base: string, runtime: WebAssembly.Module, model: OcrModel): Promise<Pipeline> {
  takeCompiled(runtime);
  env.wasm.wasmPaths = `${base}ort/`;
  // Workers that each do their own work get more done than threads that wait for each other.
  env.wasm.numThreads = 1;
  env.logLevel = "error";

  if ("detection" in model) {
    const { session, checked } = await openSession(await bytesOf(model.detection));
    return {
      detect: (canvas, maxSideLength) =>
        checked(new DetectionService(session, { maxSideLength, ...PADDING }).run(canvas as never)),
    };
  }
  const [recognition, dictionary] = [await bytesOf(model.recognition), await model.dictionary.text()];
  if (model.patch) applyModelPatch(recognition, await model.patch[0].text(), await bytesOf(model.patch[1]));
  const { session, checked } = await openSession(recognition);
  // Whoever puts the lines together judges them.
  const options = { charactersDictionary: dictionary.split(/\r?\n/), minimumConfidence: 0 };
  const service = new RecognitionService(session, options);
  return {
    async read(canvas, boxes) {
      const items = await checked(service.run(canvas as never, boxes));
      return {
        text: items.map(({ text }) => text).join(" "),
        confidence: (100 * items.reduce((sum, { confidence }) => sum + confidence, 0)) / Math.max(1, items.length),
      };
    },
  };
}

/** The runtime's loader only knows bytes. Compiled anew by each worker, they take seconds and 40 MB. */
function takeCompiled(runtime: WebAssembly.Module): void {
  env.wasm.wasmBinary = new ArrayBuffer(0);
  const instantiate = async (_bytes: unknown, imports?: WebAssembly.Imports) => ({
    module: runtime,
    instance: new WebAssembly.Instance(runtime, imports),
  });
  Object.assign(WebAssembly, { instantiate });
}

const bytesOf = async (blob: Blob) => new Uint8Array(await blob.arrayBuffer());

/** The pipeline takes a model that fails, as for want of memory, for a page without text: `checked` tells of it. */
async function openSession(model: Uint8Array) {
  const session = await InferenceSession.create(model, { executionProviders: ["wasm"], graphOptimizationLevel: "all" });
  const run = session.run.bind(session) as (...args: unknown[]) => ReturnType<InferenceSession["run"]>;
  let failure: unknown;
  session.run = async (...args: unknown[]) => {
    try {
      return await run(...args);
    } catch (error) {
      failure = error;
      throw error;
    }
  };
  const checked = async <Result>(work: Promise<Result>) => {
    failure = undefined;
    const result = await work;
    if (failure) throw failure;
    return result;
  };
  return { session, checked };
}
