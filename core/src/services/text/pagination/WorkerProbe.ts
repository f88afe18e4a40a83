import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { buildClassifiedParagraphsFromSentences } from "../paragraphs/classifiedParagraphs.ts";
import { drawnTexts } from "../paragraphs/drawnText.ts";
import type { EnrichedSentence } from "../sentences/sentences.ts";
import { collectFontFaces } from "./collectFontFaces.ts";
import { insetLearner } from "./learnInsets.ts";
import { measuredText } from "./measuredText.ts";
import type { FromMeasurementWorker, ToMeasurementWorker } from "./measurementMessages.ts";
import { isShown, nextStretch, type PageProbe, textLength } from "./paginate.ts";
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
  /** How many sentences fit on a page, by the page's first sentence. */
  #pages = new Map<EnrichedSentence | undefined, number>();
  /** Questions asked ahead, by their first sentence. They resolve when the pages are known. */
  readonly #questions = new Map<EnrichedSentence | undefined, Promise<void>>();
  /** What takes the answers, in the order of the questions. */
  readonly #answers: ((pages: readonly number[]) => void)[] = [];
  /** Resolves when the last question is on its way. */
  #posted = Promise.resolve();
  /** Of the last page. */
  #pageChars = 0;

  constructor(drawn: StreamingDomProbe, startWorker = startMeasurementWorker) {
    this.#drawn = drawn;
    this.#worker = startWorker();
    this.#worker.onmessage = ({ data }: MessageEvent<FromMeasurementWorker>) => {
      if (data.kind === "error") this.#giveUp(data.message);
      else if (data.kind === "ready") this.#state = "ready";
      else this.#answers.shift()?.(data.pages);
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
    // Answers to questions about the list before must not get in.
    this.#pages = new Map();
    this.#questions.clear();
    await this.#drawn.prepare(sentences);
  }

  get charsAtOnce(): number {
    return this.#state === "ready" ? 0 : this.#drawn.charsAtOnce;
  }

  async countFitting(sentences: readonly EnrichedSentence[], start: number, isContinued: boolean): Promise<number> {
    const fitting = await this.#findFitting(sentences, start, isContinued);
    this.#pageChars = textLength(sentences.slice(start, start + fitting));
    return fitting;
  }

  async #findFitting(sentences: readonly EnrichedSentence[], start: number, isContinued: boolean): Promise<number> {
    const draw = () => this.#drawn.countFitting(sentences, start, isContinued);
    if (this.#state !== "ready") return draw();
    const first = sentences[start] as EnrichedSentence;
    const drawnAhead = first.isChapterHeading ? this.#pages.get(first) : undefined;
    if (drawnAhead !== undefined) return Math.min(drawnAhead, sentences.length - start);
    if (!isPlain(sentences.slice(start))) return draw();
    if (this.#questions.has(first) || !this.#pages.has(first)) await this.#measureFrom(first, isContinued);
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

  /** Finds all pages up to the next chapter. While the worker is at it, that chapter's first page is drawn. */
  async #measureFrom(first: EnrichedSentence, isContinued: boolean): Promise<void> {
    const start = this.#sentences.indexOf(first);
    const measured = this.#questions.get(first) ?? this.#ask(start, isContinued);
    this.#beginChapter(this.#chapterEnd(start));
    await measured;
  }

  #beginChapter(start: number): void {
    const all = this.#sentences;
    if (start === all.length || this.#pages.has(all[start])) return;
    const { sentences } = nextStretch(all, start, this.#pageChars);
    const fitting = this.#drawn.countFitting(sentences, 0, false);
    if (fitting === 0 || fitting === sentences.length) return;
    this.#pages.set(all[start], fitting);
    // What shows nothing stays on the page.
    const next = all.findIndex((sentence, at) => at >= start + fitting && isShown(sentence));
    if (next < 0 || next >= this.#chapterEnd(start)) return;
    const isContinued = all[next]?.paragraphIdx === all[next - 1]?.paragraphIdx;
    this.#questions.set(all[next], this.#ask(next, isContinued));
  }

  #chapterEnd(start: number): number {
    const end = this.#sentences.findIndex(({ isChapterHeading }, at) => at > start && isChapterHeading);
    return end < 0 ? this.#sentences.length : end;
  }

  async #ask(start: number, isContinued: boolean): Promise<void> {
    const sentences = this.#sentences.slice(start, this.#chapterEnd(start));
    const pages = this.#pages;
    const answer = Promise.withResolvers<readonly number[]>();
    this.#answers.push(answer.resolve);
    const paragraphs = measureParagraphTexts(sentences);
    // In turn, since each question relies on the insets of those before.
    this.#posted = this.#posted.then(async () => {
      const insets = await this.#learnInsets?.(paragraphs);
      if (this.#state === "ended") return;
      if (this.#learnInsets && !insets) this.#giveUp("characters are not in squares");
      else this.#post({ kind: "measure", paragraphs, isContinued, insets });
    });
    await this.#posted;
    const patience = setTimeout(() => this.#giveUp("no answer"), PATIENCE_MS);
    let at = 0;
    for (const fitting of await answer.promise) {
      pages.set(sentences[at], fitting);
      at += fitting;
    }
    clearTimeout(patience);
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
    for (const answer of this.#answers.splice(0)) answer([]);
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
