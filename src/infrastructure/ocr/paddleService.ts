import type { InferenceSession } from "onnxruntime-web";
import { type Box, PaddleOcrService, type RecognitionResult } from "ppu-paddle-ocr/web";
import type { OcrModelSet } from "./workerMessages.ts";

const PAGE_DETECT_SIDE = 1200;
/** In heights of a line. With less, letters are cut, and the recognizer no longer sees the blanks between words. */
const PADDING = { paddingVertical: 0.6, paddingHorizontal: 0.8 };

/** The OCR pipeline, with its step that reads given boxes opened to us. */
export class PaddleService extends PaddleOcrService {
  #failure: unknown;

  static async create({ detection, recognition, dictionary }: OcrModelSet): Promise<PaddleService> {
    const service = new PaddleService({
      model: { detection, recognition, charactersDictionary: dictionary },
      detection: { maxSideLength: PAGE_DETECT_SIDE, ...PADDING },
      // Whoever puts the lines together judges them; the dictionary comes with the model.
      recognition: { charactersDictionary: [], minimumConfidence: 0 },
      session: { executionProviders: ["wasm"], graphOptimizationLevel: "all" },
    });
    await service.initialize();
    service.#watch(service.detectionSession);
    service.#watch(service.recognitionSession);
    return service;
  }

  /** One item for each box. */
  readBoxes(canvas: OffscreenCanvas, boxes: Box[]): Promise<RecognitionResult[]> {
    if (!this.recognitor) throw new Error("recognition is not initialised");
    return this.recognitor.run(canvas as never, boxes, undefined, "per-box");
  }

  /** The pipeline takes a model that fails, as for want of memory, for a page without text. */
  throwFailure(): void {
    const failure = this.#failure;
    this.#failure = undefined;
    if (failure) throw failure;
  }

  #watch(session: InferenceSession | null): void {
    if (!session) return;
    const run = session.run.bind(session) as (...args: unknown[]) => ReturnType<InferenceSession["run"]>;
    session.run = async (...args: unknown[]) => {
      try {
        return await run(...args);
      } catch (error) {
        this.#failure = error;
        throw error;
      }
    };
  }
}
