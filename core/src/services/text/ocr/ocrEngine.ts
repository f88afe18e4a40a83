import type { OcrLanguage } from "./ocrLanguages.ts";

/** A word of which some letters aren't clear. */
export interface Doubt {
  word: string;
  /** `chance` is in comparison with the word as it was read. */
  others: { word: string; chance: number }[];
}

export interface OcrLine {
  text: string;
  /** Where it stands, in pixels of the image that was read, which may be larger or smaller than the one given. */
  bbox: { x0: number; y0: number; x1: number; y1: number };
  /** 0 to 100. */
  confidence: number;
  /** How dark it is beside the paper, from 0 to 1. */
  ink?: number;
  doubts?: Doubt[];
}

/**
 * In pixels. Enough for the smallest print on a page, which is read at a height of 48 pixels. More only takes memory, up
 * to hundreds of MB.
 */
export const LONGEST_SIDE = 3000;

/** A bitmap goes to a worker as it is: whoever reads a page's picture has it from then on. */
export type OcrImage = Blob | HTMLCanvasElement | OffscreenCanvas | ImageBitmap;

export interface Download {
  /** Both are in bytes. */
  received: number;
  total: number;
}

/** Recognizers that read, until their engine opens others or is disposed of. */
export interface OcrSession {
  /** How many pages may be read at once. */
  parallel: number;
  /** Settles when they are loaded. Who doesn't wait for it waits for their first answer. */
  ready: () => Promise<unknown>;
  /** A whole page, line by line. */
  recognize: (image: OcrImage) => Promise<OcrLine[]>;
  /** An image that holds one line of text. */
  recognizeLine: (image: OcrImage) => Promise<OcrLine[]>;
  /** A few lines of a page, enough to tell its language. */
  sample: (image: OcrImage) => Promise<OcrLine[]>;
}

/** Reads characters in pictures, in workers of its own. */
export interface OcrEngine {
  /** The languages of the recognizer that serves the most of them. */
  readonly firstPass: readonly OcrLanguage[];
  /** The languages that the models of this build can read. */
  languages: () => Promise<readonly OcrLanguage[]>;
  /** The words of a language, in lower case; none if this build doesn't know them. */
  wordsOf: (language: OcrLanguage) => Promise<ReadonlySet<string>>;
  /** With several languages, the recognizer that is surest of an image reads it. `parallel` is how many workers read. */
  open: (
    languages: readonly OcrLanguage[],
    parallel?: number,
    onDownload?: (download: Download) => void,
  ) => Promise<OcrSession>;
  dispose: () => void;
}

let create: (() => Promise<OcrEngine>) | undefined;

export function setOcrEngineFactory(next: () => Promise<OcrEngine>): void {
  create = next;
}

/** Whoever creates one disposes of it. */
export function createOcrEngine(): Promise<OcrEngine> {
  if (!create) throw new Error("core: OCR engine not registered — call setOcrEngineFactory at boot");
  return create();
}
