import type { OcrLine } from "#core/text/ocr/ocrEngine.ts";

/** One recognizer; its bytes move to the worker. */
export interface OcrModelSet {
  name: string;
  detection: ArrayBuffer;
  recognition: ArrayBuffer;
  dictionary: ArrayBuffer;
}

export type OcrRequest =
  | {
      type: "open";
      /** Where the asset pack lies. */
      base: string;
      /** The inference runtime, which a worker needs once. */
      wasm?: ArrayBuffer;
      /** How many threads the runtime may use, settled with its first `open`. */
      threads: number;
      models: OcrModelSet[];
    }
  | { type: "close"; session: number }
  | { type: "recognize"; session: number; image: ImageBitmap; line: boolean }
  | { type: "sample"; session: number; image: ImageBitmap };

export interface OcrAnswer {
  session?: number;
  page?: OcrLine[];
  /** Which recognizer was surest. */
  recognizer?: string;
  /** In milliseconds. */
  timing?: Record<string, number>;
}

export type OcrReply = { id: number } & (({ ok: true } & OcrAnswer) | { ok: false; error: string });
