import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { buildClassifiedParagraphsFromSentences } from "../paragraphs/classifiedParagraphs.ts";
import { drawnTexts } from "../paragraphs/drawnText.ts";
import type { EnrichedSentence } from "../sentences/sentences.ts";
import { collectFontFaces } from "./collectFontFaces.ts";
import { insetLearner } from "./learnInsets.ts";
import { measuredText } from "./measuredText.ts";
import type { FromMeasurementWorker, ToMeasurementWorker } from "./measurementMessages.ts";
import type { PageProbe } from "./paginate.ts";
import type { StreamingDomProbe } from "./StreamingDomProbe.ts";

/** A long chapter takes a tenth of a second. A worker that is silent for so long won't answer any more. */
const PATIENCE_MS = 2000;
/** So many pages are drawn all the same, to see that the worker finds the same lines. */
const DRAWN_FOR_PROOF = 3;
/** After so many pages in a row that it had to leave to be drawn, the worker is only in the way. */
const MOST_LEFT_OUT = 20;
/** See `Inset`. */
const IN_SQUARES = /^(ja|zh)\b/;

export type MeasurementWorker = Pick<Worker, "postMessage" | "terminate" | "onmessage" | "onerror">;

function startMeasurementWorker(): MeasurementWorker {
  return new Worker(new URL("../../../../../workers/measurementWorker.ts", import.meta.url), { type: "module" });
}

/**
 * Has the pages of a long book found by a worker, a chapter at a time, so that the window is free meanwhile. Pages with
 * headings are drawn, as are all until the worker is ready, and from the moment it fails.
 */
export class WorkerProbe implements PageProbe {
  readonly #drawn: StreamingDomProbe;
  readonly #worker: MeasurementWorker;
  #learnInsets: ReturnType<typeof insetLearner> | undefined;
  #state: "new" | "starting" | "ready" | "ended" = "new";
  #proofsLeft = DRAWN_FOR_PROOF;
  #leftOut = 0;
  /** Those that `prepare` has announced. */
  #sentences: readonly EnrichedSentence[] = [];
  /** How many sentences the worker has found to fit on a page, by the page's first sentence. */
  readonly #pages = new Map<EnrichedSentence | undefined, number>();
  #answer: (pages: readonly number[]) => void = () => {};

  constructor(drawn: StreamingDomProbe, startWorker = startMeasurementWorker) {
    this.#drawn = drawn;
    this.#worker = startWorker();
    this.#worker.onmessage = ({ data }: MessageEvent<FromMeasurementWorker>) => {
      if (data.kind === "error") this.#giveUp(data.message);
      else if (data.kind === "ready") this.#state = "ready";
      else this.#answer(data.pages);
    };
    this.#worker.onerror = ({ message }) => this.#giveUp(message || "unknown");
  }

  remove(): void {
    this.#end();
    this.#drawn.remove();
  }

  async prepare(sentences: readonly EnrichedSentence[]): Promise<void> {
    if (this.#state === "new") {
      const metrics = this.#drawn.metrics();
      if (IN_SQUARES.test(metrics.language)) {
        this.#learnInsets = insetLearner(this.#drawn.addBlock());
        this.#post({ kind: "init", fontFaces: [], metrics, texts: [] });
      } else {
        const fontFaces = collectFontFaces(metrics.font, document.styleSheets);
        this.#post({ kind: "init", fontFaces, metrics, texts: measureParagraphTexts(sentences).flat() });
      }
      this.#state = "starting";
    }
    this.#sentences = sentences;
    this.#pages.clear();
    await this.#drawn.prepare(sentences);
  }

  get charsAtOnce(): number {
    return this.#state === "ready" ? 0 : this.#drawn.charsAtOnce;
  }

  async countFitting(sentences: readonly EnrichedSentence[], start: number, isContinued: boolean): Promise<number> {
    const draw = () => this.#drawn.countFitting(sentences, start, isContinued);
    if (this.#state !== "ready" || !isPlain(sentences.slice(start))) return draw();
    const first = sentences[start] as EnrichedSentence;
    if (!this.#pages.has(first)) await this.#measureFrom(first, isContinued);
    const found = this.#pages.get(first);
    // Cut short, a paragraph may pass for a heading.
    if (!found || !isPlain(sentences.slice(start, start + found))) return draw();
    const fitting = Math.min(found, sentences.length - start);
    if (this.#proofsLeft === 0) return fitting;
    this.#proofsLeft -= 1;
    const drawn = draw();
    if (drawn !== fitting) this.#giveUp(`${fitting} sentences instead of ${drawn}`);
    return drawn;
  }

  /** Asks for all pages up to the next chapter. */
  async #measureFrom(first: EnrichedSentence, isContinued: boolean): Promise<void> {
    const start = this.#sentences.indexOf(first);
    const chapterEnd = this.#sentences.findIndex(({ isChapterHeading }, at) => at > start && isChapterHeading);
    const sentences = this.#sentences.slice(start, chapterEnd < 0 ? undefined : chapterEnd);
    const paragraphs = measureParagraphTexts(sentences);
    const insets = await this.#learnInsets?.(paragraphs);
    if (this.#learnInsets && !insets) return this.#giveUp("characters are not in squares");
    const answer = new Promise<readonly number[]>((resolve) => {
      this.#answer = resolve;
    });
    const patience = setTimeout(() => this.#giveUp("no answer"), PATIENCE_MS);
    this.#post({ kind: "measure", paragraphs, isContinued, insets });
    const pages = await answer;
    clearTimeout(patience);
    let at = 0;
    for (const fitting of pages) {
      this.#pages.set(sentences[at], fitting);
      at += fitting;
    }
    this.#leftOut = at > 0 ? 0 : this.#leftOut + 1;
    if (this.#leftOut > MOST_LEFT_OUT) this.#giveUp("too many pages had to be drawn");
  }

  #post(message: ToMeasurementWorker): void {
    this.#worker.postMessage(message);
  }

  #giveUp(reason: string): void {
    clientLogger.warn("[streamingProbe] the measurement worker is no help", { reason });
    this.#end();
  }

  #end(): void {
    this.#state = "ended";
    this.#pages.clear();
    this.#worker.terminate();
    this.#answer([]);
  }
}

function isPlain(sentences: readonly EnrichedSentence[]): boolean {
  return buildClassifiedParagraphsFromSentences(sentences).every(({ type }) => type === "normal");
}

function measureParagraphTexts(sentences: readonly EnrichedSentence[]): string[][] {
  const paragraphs: EnrichedSentence[][] = [];
  for (const [at, sentence] of sentences.entries()) {
    if (sentence.paragraphIdx !== sentences[at - 1]?.paragraphIdx) paragraphs.push([]);
    paragraphs.at(-1)?.push(sentence);
  }
  return paragraphs.map((paragraph) => drawnTexts(paragraph).map(measuredText));
}
