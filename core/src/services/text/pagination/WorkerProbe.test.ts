// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { enrichText } from "../enrichment/enrichText.ts";
import type { EnrichedSentence } from "../sentences/sentences.ts";
import type { Inset } from "./insets.ts";
import { type BreakLines, layOutParagraph } from "./layOutParagraph.ts";
import {
  type FromMeasurementWorker,
  fillPages,
  type PageMetrics,
  type ToMeasurementWorker,
} from "./measurementMessages.ts";
import { type PageProbe, paginate } from "./paginate.ts";
import { StreamingDomProbe } from "./StreamingDomProbe.ts";
import { squareLines } from "./squareLines.ts";
import { streamingProbe } from "./streamingProbe.ts";
import { drawLetterPage, LETTER_PX } from "./testing/letterPage.ts";
import { type MeasurementWorker, WorkerProbe } from "./WorkerProbe.ts";

/**
 * All twelve share one paragraph and none is marked as a chapter heading, so the probe takes them
 * for a single chapter and draws its pages against the allowance of three proofs for "other"
 * pages.
 */
const sentences = Array.from({ length: 12 }, (_, at) => {
  const text = `Sentence ${at} goes on and on.`;
  return { rawText: text, displayText: text, paragraphIdx: 1 } as EnrichedSentence;
});
const DRAWN = 4;
/**
 * Stands in for the drawing probe with pages of four sentences: twelve give 4, 4, 4. Its metrics
 * name no language, so the probe learns no insets and sends the texts as they are.
 */
const drawn = {
  metrics: () => ({ font: "", lineHeight: 10 }),
  addBlock: () => document.body.appendChild(document.createElement("div")),
  prepare: async () => {},
  countFitting: vi.fn((some: readonly EnrichedSentence[], start: number) => Math.min(DRAWN, some.length - start)),
  remove() {},
};

/** Answers each message with what `answer` gives, or not at all. */
function workerThat(answer: (message: ToMeasurementWorker) => FromMeasurementWorker | undefined) {
  const worker: MeasurementWorker = {
    onmessage: null,
    onerror: null,
    terminate: vi.fn(),
    postMessage(message: ToMeasurementWorker) {
      const data = answer(message);
      // The answer has to come after `postMessage` has returned. `prepare` sets its state to
      // "starting" right after posting, so a "ready" given at once would be overwritten and every
      // page drawn.
      if (data) queueMicrotask(() => worker.onmessage?.call(worker as Worker, { data } as MessageEvent));
    },
  };
  return worker;
}

async function pagesWith(worker: MeasurementWorker, text = sentences): Promise<number[]> {
  const probe = new WorkerProbe(drawn as unknown as StreamingDomProbe, () => worker);
  await probe.prepare(text);
  const pages: number[] = [];
  // Each page starts where the last one ended, so a count of 0 would ask about the same sentence
  // for ever.
  for (let start = 0; start < text.length; start += pages.at(-1) as number) {
    pages.push(await probe.countFitting(text, start, start > 0));
  }
  return pages;
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockReturnValue();
});
// `drawn` is shared by the tests in this file, so its calls are cleared for the next test to count
// from zero.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  drawn.countFitting.mockClear();
});

const ready = { kind: "ready" } as const;

test("pages come from the worker once it has proved right", async () => {
  const pages = [DRAWN, DRAWN, DRAWN - 1, 1];
  const worker = workerThat(({ kind }) => (kind === "init" ? ready : { kind: "measured", pages }));
  expect(await pagesWith(worker)).toEqual([4, 4, 4]);
  // This text has only three pages, and as many that don't begin a chapter are drawn for proof.
  expect(drawn.countFitting).toHaveBeenCalledTimes(3);
});

test("a page that the worker is not certain of is drawn, and the next one is asked for", async () => {
  // The first answer gives 4 for sentence 0 and 0 for sentence 4. A count of 0 is stored but not
  // used, so that page is drawn. Nothing is stored for sentence 8, which leads to the second
  // question.
  const answers = [[DRAWN, 0], [0], [DRAWN]];
  const worker = workerThat(({ kind }) =>
    kind === "init" ? ready : { kind: "measured", pages: answers.shift() ?? [] },
  );
  expect(await pagesWith(worker)).toEqual([4, 4, 4]);
  // It has answered, however long ago.
  await vi.advanceTimersByTimeAsync(60_000);
  // The timer for a silent worker is cleared once an answer arrives, so a minute, far beyond its
  // two seconds, changes nothing.
  expect(worker.terminate).not.toHaveBeenCalled();
});

// More than 20 answers in a row without a single page end the worker, so the first case does at
// its 21st question. In the second, each answer has one page and sets the count back to 0. In the
// third, at most 14 fail before the 15th does so.
test.each([
  ["one page after another", () => [null], 1],
  ["every other page", () => [DRAWN, null], 0],
  ["most pages", (asked: number) => (asked % 15 === 0 ? [DRAWN] : [null]), 0],
])("a worker that leaves %s to be drawn is given up %i times", async (_name, answer, timesGivenUp) => {
  let asked = 0;
  const worker = workerThat(({ kind }) => {
    if (kind === "init") return ready;
    asked += 1;
    return { kind: "measured", pages: answer(asked) };
  });
  // Each sentence is copied, since the probe looks sentences up by identity: with the same twelve
  // objects repeated, `indexOf` would lead back to the first twelve. The 240 copies make 60 pages.
  const text = Array.from({ length: 20 }, () => sentences.map((sentence) => ({ ...sentence }))).flat();
  expect(await pagesWith(worker, text)).toEqual(Array(text.length / DRAWN).fill(DRAWN));
  expect(worker.terminate).toHaveBeenCalledTimes(timesGivenUp);
});

test("a sentence that is taller than a page, so that none fits, is one that the worker got right", async () => {
  const worker = workerThat(({ kind }) => (kind === "init" ? ready : { kind: "measured", pages: [1] }));
  const probe = new WorkerProbe(drawn as unknown as StreamingDomProbe, () => worker);
  await probe.prepare(sentences);
  // The worker says 1 and the drawing 0. The probe compares with at least 1, so the two agree, but
  // it returns the drawn 0.
  drawn.countFitting.mockReturnValueOnce(0);
  expect(await probe.countFitting(sentences, 0, false)).toBe(0);
  expect(worker.terminate).not.toHaveBeenCalled();
  probe.remove();
  expect(worker.terminate).toHaveBeenCalledOnce();
});

test.each([
  ["hangs", workerThat(({ kind }) => (kind === "init" ? ready : undefined))],
  ["fails", workerThat(({ kind }) => (kind === "init" ? ready : { kind: "error", message: "no font" }))],
  ["finds other lines", workerThat(({ kind }) => (kind === "init" ? ready : { kind: "measured", pages: [7, 5] }))],
  [
    "can't be asked",
    workerThat(({ kind }) => {
      // Thrown out of `postMessage`, this rejects the question, and `#ask` turns the rejection
      // into giving up.
      if (kind === "init") return ready;
      throw new Error("too long");
    }),
  ],
  ["can't start", workerThat(() => ({ kind: "error", message: "no file" }))],
])("a worker that %s is given up, and the pages are drawn", async (_name, worker) => {
  // Not awaited yet: the worker that hangs is only given up when the clock is moved past its two
  // seconds, so waiting here would never end.
  const pages = pagesWith(worker);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await pages).toEqual([DRAWN, DRAWN, DRAWN]);
  expect(worker.terminate).toHaveBeenCalled();
});

/**
 * Three chapters of 13 sentences, with headings at 0, 13 and 26. Heading and text have paragraphs
 * of their own, and the spread makes each sentence a separate object, as the lookup by identity
 * needs.
 */
const chapters = ["One", "Two", "Three"].flatMap((name, chapter) => [
  { ...sentences[0], displayText: `Chapter ${name}`, isChapterHeading: true, paragraphIdx: chapter * 2 },
  ...sentences.map((sentence) => ({ ...sentence, paragraphIdx: chapter * 2 + 1 })),
]) as EnrichedSentence[];

test("a chapter that can't be read ahead is drawn, as are all after it", async () => {
  const worker = workerThat(({ kind }) => (kind === "init" ? ready : { kind: "measured", pages: [DRAWN - 1] }));
  const probe = new WorkerProbe(drawn as unknown as StreamingDomProbe, () => worker);
  await probe.prepare(chapters);
  vi.spyOn(Element.prototype, "replaceChildren").mockImplementation(() => {
    throw new Error("no room");
  });
  // Sentence 1 follows the first heading, so the chapter from 13 on is asked about in the same
  // call. An error while preparing a question ends the worker and clears the found pages, which
  // leaves the drawn count.
  expect(await probe.countFitting(chapters, 1, false)).toBe(DRAWN);
  expect(worker.terminate).toHaveBeenCalledOnce();
});

test("a chapter whose end wasn't known yet is asked about once more", async () => {
  const worker = workerThat((message) => {
    if (message.kind === "init") return ready;
    const text = "paragraphs" in message ? message.paragraphs.flat() : [];
    // The heading takes one of the four places on a chapter's first page, which leaves 3 for the
    // text; the probe adds the heading again. Twelve sentences thus give 3, 4, 4, 1 here and 4, 4,
    // 4, 1 in the end.
    const first = text[0]?.includes("entence 0 ") ? DRAWN - 1 : DRAWN;
    const pages: number[] = [];
    for (let left = text.length; left > 0; left -= pages.at(-1) as number) {
      pages.push(Math.min(left, pages.length === 0 ? first : DRAWN));
    }
    return { kind: "measured", pages };
  });
  const probe = new WorkerProbe(drawn as unknown as StreamingDomProbe, () => worker);
  const pages: number[] = [];
  // The first part stops at 15, after the heading of the second chapter and one sentence. What was
  // asked about that chapter is dropped when the longer list is prepared.
  for await (const page of paginate([chapters.slice(0, 15), chapters.slice(15)], probe)) pages.push(page.length);
  expect(pages).toEqual([4, 4, 4, 1, 4, 4, 4, 1, 4, 4, 4, 1]);
  // Two that begin a chapter and three others, for proof.
  expect(drawn.countFitting).toHaveBeenCalledTimes(5);
});

test("the next chapter is asked about before the answer to the last question is through", async () => {
  const log: string[] = [];
  const worker = workerThat((message) => {
    if (message.kind === "init") return ready;
    log.push("question");
    return { kind: "measured", pages: [DRAWN - 1, DRAWN, DRAWN, 1] };
  });
  const probe = new WorkerProbe(drawn as unknown as StreamingDomProbe, () => worker);
  const pages: number[] = [];
  for await (const page of paginate([chapters], probe)) {
    pages.push(page.length);
    log.push("page");
  }
  expect(pages).toEqual([4, 4, 4, 1, 4, 4, 4, 1, 4, 4, 4, 1]);
  // The first page waits for questions about chapters one and two. The third is only asked about
  // when the second begins, after the four pages of the first.
  expect(log.slice(0, 7).join(" ")).toBe("question question page page page page question");
});

/** As the letter page does. */
const breakLetters: BreakLines = (text) => (start, width) => {
  // With room for three letters, "abc def" breaks at 4: the space may hang over the edge, the "d"
  // may not. The width must hold at least one letter, or a line would end where it starts.
  const most = start + Math.floor(width / LETTER_PX);
  for (let at = start; at < text.length; at += 1) {
    if (text[at] === "\n") return at + 1;
    if (at >= most && text[at] !== " ") return at;
  }
  return text.length;
};

/** A worker that measures, as far as that goes without a browser. */
function measuringWorker(): MeasurementWorker {
  // Kept from one question to the next, since a message adds its insets to those sent before.
  const insets = new Map<string, Inset>();
  let metrics: PageMetrics;
  return workerThat((message) => {
    if (message.kind === "init") {
      metrics = message.metrics;
      return ready;
    }
    for (const [text, inset] of message.insets ?? []) insets.set(text, inset);
    const breakLines = message.insets
      ? squareLines(metrics.fontSize, insets, ({ length }) => length * LETTER_PX)
      : breakLetters;
    return { kind: "measured", pages: fillPages(message, metrics, layOutParagraph(metrics, breakLines)) };
  });
}

const ENGLISH = [
  "We ate, then slept all day long. Yes, we did. No, he left at midnight, alone. So, we stayed.",
  "O rose,\nthou art\nsick.",
  "Ah, he came.",
  "Part 2",
  "So, it rained, and went on until night. He ate, and I sat.",
  "Kapitel 3. He ate, and I sat.",
];
const JAPANESE = [
  "雨が降っていた。「誰もいない」と彼は言った。彼女は待っていた。そして、夜になった。",
  "「え？」",
  "彼は――何も言わずに……出て行った。彼女は『こころ』を読んでいた。",
];

test.each([
  ["en", ENGLISH, (at: number) => `He came${", and came".repeat(at % 7)}, then he left us.`],
  ["ja", JAPANESE, (at: number) => `彼は${"、また来て".repeat(at)}帰った。私は一人だった。`],
])("a worker finds the pages that are drawn, in a book in %s", async (language, paragraphs, beginningOf) => {
  const chapters = Array.from({ length: 10 }, (_, at) =>
    [`Chapter ${at + 1}`, beginningOf(at), ...paragraphs, ...paragraphs.slice(at % 3)].join("\n\n"),
  );
  // Only sentences that begin with "Chapter" are marked as headings, so "Part 2" and "Kapitel 3."
  // arrive unmarked.
  const sentences = [...enrichText(chapters.join("\n\n"), { stored: [], manual: [] })]
    .flat()
    .map((it) => ({ ...it, isChapterHeading: it.displayText.startsWith("Chapter") }));
  const pagesOf = async (probe: PageProbe) => {
    const pages: string[] = [];
    for await (const page of paginate([sentences], probe)) pages.push(page.map((it) => it.displayText).join("¦"));
    probe.remove();
    // Both probes use the same page in turn, so each must leave it empty for the next.
    expect(document.querySelector("[data-reader-probe]")?.children).toHaveLength(0);
    return pages;
  };
  for (const height of [100, 130]) {
    const page = drawLetterPage(201, height, language);
    const expected = await pagesOf(new StreamingDomProbe(page));
    const drawn = new StreamingDomProbe(page);
    const draw = vi.spyOn(drawn, "countFitting");
    expect(await pagesOf(new WorkerProbe(drawn, measuringWorker))).toEqual(expected);
    // Without this and the next check the test would pass with a useless worker, as drawn pages
    // are right by definition. A warning would mean that it was given up; too many draws, that it
    // left pages out.
    expect(console.warn).not.toHaveBeenCalled();
    expect(draw.mock.calls.length / expected.length).toBeLessThan(0.7);
  }
});

test("where a font has other widths for kana, Japanese pages are drawn", async () => {
  const page = drawLetterPage(201, 100, "ja");
  document.querySelector("style")?.append(".reader-probe-content { font-size: 12px; }");
  const text = [...enrichText(JAPANESE.join("\n\n"), { stored: [], manual: [] })].flat();
  const probe = new WorkerProbe(new StreamingDomProbe(page), measuringWorker);
  await probe.prepare(text);
  const drawn = new StreamingDomProbe(page);
  expect(await probe.countFitting(text, 0, false)).toBe(drawn.countFitting(text, 0, false));
  // The reason is checked, since the pages would also be drawn if the worker were given up for
  // something else.
  expect(console.warn).toHaveBeenCalledWith(expect.anything(), expect.anything(), expect.stringContaining("squares"));
});

// A worker takes more than 210,000 letters, or a coarse pointer at any of these lengths.
test.each([
  ["a long book", 210_001, false, 1],
  ["a shorter one", 210_000, false, 0],
  ["a shorter one on a device for fingers", 1000, true, 1],
])("for %s, %i letters, a worker is started: %s", (_which, length, isForFingers, workers) => {
  // Called with `new`, so it needs a `this` of its own to put `terminate` on, which `remove`
  // calls.
  const start = vi.fn(function (this: MeasurementWorker) {
    this.terminate = () => {};
  });
  vi.stubGlobal("Worker", start);
  vi.stubGlobal("matchMedia", (query: string) => ({ matches: isForFingers && query === "(pointer: coarse)" }));
  streamingProbe(drawLetterPage(201, 100, "en"), length).remove();
  expect(start).toHaveBeenCalledTimes(workers);
  vi.unstubAllGlobals();
});
