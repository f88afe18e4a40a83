import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { messageOf } from "#core/base/logging/messageOf.ts";
import { buildClassifiedParagraphsFromSentences } from "../paragraphs/classifiedParagraphs.ts";
import type { EnrichedSentence } from "../sentences/sentences.ts";
import { collectFontFaces } from "./collectFontFaces.ts";
import { findPlainText, measuredTexts } from "./findPlainText.ts";
import { withoutSquares } from "./insets.ts";
import { insetLearner } from "./learnInsets.ts";
import type { FoundPage, FromMeasurementWorker, PageMetrics, ToMeasurementWorker } from "./measurementMessages.ts";
import type { PageProbe } from "./paginate.ts";
import type { StreamingDomProbe } from "./StreamingDomProbe.ts";

/** A long chapter takes a tenth of a second. A worker that is silent for so long won't answer any more. */
const PATIENCE_MS = 2000;
/** So many pages of each kind are drawn all the same, to see that the worker finds the same ones. */
const DRAWN_FOR_PROOF = { beginning: 2, other: 3 };
/** The worker is only in the way once it has left so many pages in a row to be drawn. */
const MOST_LEFT_OUT = 20;
/** See `Inset`. */
const IN_SQUARES = /^(ja|zh)\b/;

export type MeasurementWorker = Pick<Worker, "postMessage" | "terminate" | "onmessage" | "onerror">;

function startMeasurementWorker(): MeasurementWorker {
  return new Worker(new URL("../../../../../workers/measurementWorker.ts", import.meta.url), { type: "module" });
}

/**
 * Has the pages of a long book found by a worker, a chapter at a time, so that the window is free meanwhile. Pages with
 * headings in their midst are drawn, as are all until the worker is ready, and from the moment it fails.
 */
export class WorkerProbe implements PageProbe {
  readonly #drawn: StreamingDomProbe;
  readonly #worker: MeasurementWorker;
  readonly #block: HTMLElement;
  #metrics: PageMetrics | undefined;
  #learnInsets: ReturnType<typeof insetLearner> | undefined;
  #state: "new" | "starting" | "ready" | "ended" = "new";
  readonly #proofsLeft = { ...DRAWN_FOR_PROOF };
  #leftOut = 0;
  /** Those that `prepare` has announced. */
  #sentences: readonly EnrichedSentence[] = [];
  /** The pages that were found, by their first sentence. */
  #pages = new Map<EnrichedSentence | undefined, FoundPage>();
  /** Questions asked ahead, by their first sentence. They resolve when the pages are known. */
  readonly #questions = new Map<EnrichedSentence | undefined, Promise<void>>();
  /** What takes the answers, in the order of the questions. */
  readonly #answers: ((pages: readonly FoundPage[]) => void)[] = [];
  /** Resolves when the last question is on its way. */
  #posted = Promise.resolve();

  constructor(drawn: StreamingDomProbe, startWorker = startMeasurementWorker) {
    this.#drawn = drawn;
    this.#block = drawn.addBlock();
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
      this.#metrics = metrics;
      const isInSquares = IN_SQUARES.test(metrics.language);
      if (isInSquares) this.#learnInsets = insetLearner(this.#block);
      const texts = measuredTexts(sentences).flat();
      this.#post({
        kind: "init",
        fontFaces: collectFontFaces(metrics.font, document.styleSheets),
        metrics,
        texts: isInSquares ? texts.map(withoutSquares) : texts,
      });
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
    const draw = () => this.#drawn.countFitting(sentences, start, isContinued);
    if (this.#state !== "ready") return draw();
    const first = sentences[start] as EnrichedSentence;
    if (this.#questions.has(first) || !this.#pages.has(first)) await this.#measureFrom(first, isContinued);
    const found = this.#pages.get(first);
    if (!found || hasCutHeading(sentences.slice(start, start + found), isContinued)) return draw();
    const fitting = Math.min(found, sentences.length - start);
    const kind = first.isChapterHeading ? "beginning" : "other";
    if (this.#proofsLeft[kind] === 0) return fitting;
    this.#proofsLeft[kind] -= 1;
    const drawn = draw();
    // A sentence that is taller than a page has one of its own.
    if (Math.max(1, drawn) !== fitting) this.#giveUp(`${fitting} sentences instead of ${drawn}`);
    return drawn;
  }

  /** Finds all pages up to the next chapter, and asks about that one, so that the worker has always something to do. */
  async #measureFrom(first: EnrichedSentence, isContinued: boolean): Promise<void> {
    const start = this.#sentences.indexOf(first);
    const measured = this.#questions.get(first) ?? this.#ask(start, isContinued);
    const next = this.#chapterEnd(start);
    const nextChapter = this.#sentences[next];
    if (nextChapter && !this.#questions.has(nextChapter)) this.#questions.set(nextChapter, this.#ask(next, false));
    await measured;
  }

  #chapterEnd(start: number): number {
    const end = this.#sentences.findIndex(({ isChapterHeading }, at) => at > start && isChapterHeading);
    return end < 0 ? this.#sentences.length : end;
  }

  /** Never fails: without an answer the pages are drawn. */
  async #ask(start: number, isContinued: boolean): Promise<void> {
    try {
      await this.#findPages(start, isContinued);
    } catch (error) {
      this.#giveUp(messageOf(error));
    }
  }

  async #findPages(start: number, isContinued: boolean): Promise<void> {
    const pages = this.#pages;
    const sentences = this.#sentences.slice(start, this.#chapterEnd(start));
    const text = findPlainText(sentences, isContinued, this.#metrics as PageMetrics, this.#block);
    if (!text) {
      pages.set(sentences[0], null);
      return;
    }
    const answer = Promise.withResolvers<readonly FoundPage[]>();
    this.#answers.push(answer.resolve);
    // In turn, since each question relies on the insets of those before.
    this.#posted = this.#posted.then(async () => {
      const insets = await this.#learnInsets?.(text.paragraphs);
      if (this.#state === "ended") return;
      if (this.#learnInsets && !insets) this.#giveUp("characters are not in squares");
      else this.#post({ kind: "measure", paragraphs: text.paragraphs, beginning: text.beginning, insets });
    });
    await this.#posted;
    const patience = setTimeout(() => this.#giveUp("no answer"), PATIENCE_MS);
    const found = await answer.promise;
    clearTimeout(patience);

    let at = 0;
    for (const [page, fitting] of found.entries()) {
      const goesOnWithHeading = text.end < sentences.length && page === found.length - 1;
      const count = fitting === null || goesOnWithHeading ? null : fitting + (page === 0 ? text.start : 0);
      pages.set(sentences[at], count);
      at += count ?? 0;
    }
    this.#leftOut = at > 0 ? 0 : this.#leftOut + 1;
    if (this.#leftOut > MOST_LEFT_OUT) this.#giveUp("too many pages had to be drawn");
  }

  #post(message: ToMeasurementWorker): void {
    this.#worker.postMessage(message);
  }

  #giveUp(reason: string): void {
    if (this.#state === "ended") return;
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

/** Cut short, a paragraph may pass for a heading. */
function hasCutHeading(page: readonly EnrichedSentence[], isContinued: boolean): boolean {
  const isPlain = (part: EnrichedSentence | undefined) =>
    buildClassifiedParagraphsFromSentences(
      page.filter(({ paragraphIdx }) => paragraphIdx === part?.paragraphIdx),
    ).every(({ type }) => type === "normal");
  return !isPlain(page.at(-1)) || (isContinued && !isPlain(page[0]));
}
