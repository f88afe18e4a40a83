/*
 * Runs workers in the test's own process: a plain object takes the place of the worker's global
 * scope, importing a worker file puts its handler on that object, and the tests call the handler
 * and read what was posted. Opening a PDF, drawing its pages, importing and the search index are
 * mocked. Measuring runs against a fake canvas and fake font files with round widths, so page
 * breaks can be worked out by hand.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ToScanWorker } from "#core/text/ocr/openScan.ts";
import type { LearnedInset } from "#core/text/pagination/insets.ts";

/**
 * Mock factories are moved above the imports, so the functions they use have to be hoisted with
 * them.
 */
const shell = vi.hoisted(() => ({ answerImport: vi.fn(async () => {}), openPdf: vi.fn() }));
vi.mock("#core/text/import/importMessages.ts", () => ({ answerImportMessage: shell.answerImport }));
vi.mock("#core/text/import/pdf/openPdf.ts", () => ({ openPdf: shell.openPdf }));
vi.mock("#core/text/search/SearchIndexCore.ts", () => ({
  SearchIndexCore: class {
    texts: unknown[] = [];
    handle({ query, displayText }: { query?: string; displayText?: string }) {
      if (query === "") throw new Error("nothing to search for");
      if (displayText) this.texts.push(displayText);
      // A search finds only a text stored whole. The worker's rehearsal also passes through here,
      // and its requests without a query get an empty list, which spreads into nothing.
      return this.texts.includes(query) ? [query] : [];
    }
  },
}));
vi.mock("#core/text/ocr/pdfPageImage.ts", () => ({ pdfPageImage: async (_pdf: object, page: number) => ({ page }) }));

const worker = { onmessage: (_event: { data: unknown }): unknown => undefined, postMessage: vi.fn() };
const reportError = vi.fn();
beforeEach(() => {
  // Makes the next import run the worker's top-level code again, with fresh state and its own
  // handler on the shared object.
  vi.resetModules();
  vi.stubGlobal("self", worker);
  vi.stubGlobal("reportError", reportError);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("whoever asks the search is answered, also when it fails", async () => {
  await import("./searchIndexWorker.ts");
  const answerTo = (query: string) => {
    worker.onmessage({ data: { requestId: 7, kind: "search", query } });
    return worker.postMessage.mock.lastCall?.[0];
  };
  // This request is answered too, under number 6, so the 7 expected below shows that a reply
  // carries the number of its own request.
  worker.onmessage({ data: { requestId: 6, kind: "text", displayText: "Wald" } });
  expect(answerTo("Wald")).toEqual({ requestId: 7, kind: "answer", answer: ["Wald"] });
  expect(answerTo("")).toEqual({ requestId: 7, kind: "error", message: "nothing to search for" });
});

test("a question that can't be answered holds up none of the next", async () => {
  await import("./measurementWorker.ts");
  // The mock is shared by all tests, and the check below compares its whole list of calls.
  worker.postMessage.mockClear();
  // The worker hasn't been told the measures of a page yet.
  for (const _question of [1, 2]) worker.onmessage({ data: { kind: "measure", paragraphs: [["Wald"]] } });
  const error = { kind: "error", message: expect.any(String) };
  await expect.poll(() => worker.postMessage.mock.calls).toEqual([[error], [error]]);
});

/**
 * A canvas that only knows the font files that were there when it first saw a font. Without its file, a letter is twice
 * as wide.
 */
class Canvas {
  static known = new Map<string, string>();
  static languages = new Set<string>();
  font = "";
  lang = "";
  getContext = () => this;
  measureText(text: string) {
    // The letters are fixed the first time a font string is measured. A face loaded later counts
    // only under a font string not seen before.
    const letters = Canvas.known.get(this.font) ?? loadedLetters();
    Canvas.known.set(this.font, letters);
    Canvas.languages.add(this.lang);
    // A letter of a loaded face is 10 wide, anything else 20, blanks included: "aaaa aaaa" is 40 +
    // 20 + 40 = 100.
    return { width: [...text].reduce((sum, letter) => sum + (letters.includes(letter) ? 10 : 20), 0) };
  }
}
class Face {
  readonly family: string;
  readonly unicodeRange: string;
  readonly weight = "400";
  readonly style = "normal";
  status = "unloaded";
  constructor(family: string, _source: string, descriptors: { unicodeRange: string }) {
    this.family = family;
    this.unicodeRange = descriptors.unicodeRange;
  }
  async load() {
    this.status = "loaded";
  }
}
/**
 * Shared by the tests and never emptied, like the statics of Canvas.
 */
const faces = new Set<Face>();
const loadedLetters = () =>
  [...faces]
    .filter(({ status }) => status === "loaded")
    .map(({ unicodeRange }) => (unicodeRange === "U+61-7A" ? "abcdefghijklmnopqrstuvwxyz" : "АБВабв"))
    .join("");

/**
 * Starts the worker with pages of three lines (60 / 20) and returns a function that gives the
 * number of sentences on each page.
 */
async function startMeasuring(language: string, maxWidth: number) {
  vi.stubGlobal("self", Object.assign(worker, { fonts: faces }));
  vi.stubGlobal("OffscreenCanvas", Canvas);
  vi.stubGlobal("FontFace", Face);
  await import("./measurementWorker.ts");
  worker.postMessage.mockClear();
  const fontFaces = ["U+61-7A", "U+410-44F"].map((unicodeRange) => ({
    family: "Lora",
    source: "url(lora)",
    descriptors: { unicodeRange },
  }));
  const room = { maxWidth, availableHeight: 60, lineHeight: 20, indent: 0, paragraphSpacing: 0, verseSpacing: 0 };
  const metrics = { language, font: "16px Lora", fontSize: 16, ...room };
  // Waits for exactly one more message than before, so questions must be asked one after another.
  const ask = async (message: object) => {
    const asked = worker.postMessage.mock.calls.length;
    worker.onmessage({ data: message });
    await expect.poll(() => worker.postMessage.mock.calls.length).toBe(asked + 1);
    return worker.postMessage.mock.lastCall?.[0];
  };
  expect(await ask({ kind: "init", metrics, fontFaces, texts: ["abc"] })).toEqual({ kind: "ready" });
  const beginning = { height: 0, indents: [], initialHeight: 0 };
  return async (sentences: string[], insets?: LearnedInset[]) =>
    (await ask({ kind: "measure", insets, paragraphs: [sentences], beginning })).pages;
}

test("pages are filled with text as wide as it is drawn, also once further letters have come", async () => {
  const pagesOf = await startMeasuring("ru", 100);
  // Two words fit on a line.
  const latin = ["aaaa aaaa ", "aaaa aaaa ", "aaaa aaaa ", "aaaa"];
  // Each sentence fills a line of 100, as its trailing blank takes no room. Three lines fit on a
  // page, which leaves the fourth sentence for the next.
  expect(await pagesOf(latin)).toEqual([3, 1]);
  // These are Cyrillic letters. Measured with the Latin file alone they would be 20 wide, and only
  // one word would fit on a line.
  expect(await pagesOf(latin.map((sentence) => sentence.replaceAll("a", "а")))).toEqual([3, 1]);
  // 25 letters take three lines of 100, 100 and 50. The next word needs 100, so it starts a new
  // page.
  expect(await pagesOf(["aaaaaaaaaaaaaaaaaaaaaaaaa ", "aaaaaaaaaa"])).toEqual([1, 1]);
  // Holds only while no test in another language has measured before this one, since the set keeps
  // its entries.
  expect(Canvas.languages).toEqual(new Set(["ru"]));
});

// The numbers count sentences per page. In the last case the a's fill three lines. The b's go on
// in the same word for 100, 100 and 50, and " c" brings that line to 80, so page two has two
// sentences. The ten c's need a line of their own on page three, where the last " c" follows.
test.each([
  ["words without blanks between them", ["ฝนตก", "ฝนตก", "ฝนตก", "ฝนตก"], [3, 1]],
  ["verse in such words", ["ฝน\nฝน\nฝน\n", "ฝนตก"], [1, 1]],
  ["a word wider than a line, whose letters have marks", ["e\u0301".repeat(6), " aaaa", " aaaaaa", " a"], [2, 2]],
  ["a sentence that begins in such a word", ["a".repeat(30), "b".repeat(25), " c", " cccccccccc", " c"], [1, 2, 2]],
])("pages are filled with %s", async (_what, sentences, pages) => {
  const pagesOf = await startMeasuring("th", 100);
  expect(await pagesOf(sentences)).toEqual(pages);
});

test("pages of Chinese are filled once the page has told how its marks are drawn, which it does once", async () => {
  const pagesOf = await startMeasuring("zh", 70);
  const text = ["一一，一一。", "一一一一一一。", "一一一"];
  // Without the insets there is no page count yet, so null comes back in its place.
  expect(await pagesOf(text, [])).toEqual([null]);
  const inset = (marks: string) => {
    const width = marks.length * 16;
    return [marks, { width, breaks: [{ at: 2, lineEnd: 32, lineStart: 32 }], blur: 0 }] as const;
  };
  const pages = await pagesOf(text, [inset("一，一"), inset("一。一")]);
  expect(pages).toEqual([1, 2]);
  // No insets are sent this time: the worker has kept those of the call before.
  expect(await pagesOf(text, [])).toEqual(pages);
});

test("a book is cut for its audio, and given out in portions", async () => {
  await import("./prebakeWorker.ts");
  const answerTo = (data: unknown) => {
    worker.onmessage({ data });
    return worker.postMessage.mock.lastCall?.[0];
  };
  expect(answerTo({ rawText: "It rained. He left.", toc: [], bookTitle: "Rain" })).toMatchObject({ portions: 1 });
  // A number asks for that portion, counted from 0, of the book sent before.
  expect(answerTo(0).map(({ text }: { text: string }) => text)).toEqual(["It rained.", "He left."]);
});

test("a scan gives its pages one by one, and a file that is none is reported", async () => {
  await import("./scanWorker.ts");
  const ask = (question: ToScanWorker["question"]) => {
    // Each question gets its own port, so answers can't be mixed up.
    const port = { postMessage: vi.fn() };
    worker.onmessage({ data: { question, port } });
    return () => port.postMessage.mock.calls;
  };
  shell.openPdf.mockRejectedValueOnce(new Error("no PDF"));
  ask({ file: new File(["text"], "scan.pdf") });
  // The failure reaches reportError and not the port, so nothing is read from the port here.
  await expect.poll(() => reportError.mock.lastCall?.[0]?.message).toBe("no PDF");
  shell.openPdf.mockResolvedValueOnce({ numPages: 3 });
  await expect.poll(ask({ file: new File(["%PDF"], "scan.pdf") })).toEqual([[3]]);
  // The picture is transferred, not copied.
  await expect.poll(ask({ page: 2 })).toEqual([[{ page: 2 }, [{ page: 2 }]]]);
  const line = { text: "At the gate.", confidence: 99, bbox: { x0: 0, y0: 0, x1: 9, y1: 1 } };
  await expect.poll(ask({ recognised: [[line]] })).toEqual([["At the gate."]]);
});

test("a worker that is started ahead of its file rehearses until there is one", async () => {
  // Only these two timers are faked, so the test decides when a rehearsal is due.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  await import("./importWorker.ts");
  await vi.advanceTimersByTimeAsync(100);
  expect(shell.answerImport).toHaveBeenCalledTimes(1);
  worker.onmessage({ data: "the reader's file" });
  await vi.advanceTimersByTimeAsync(1000);
  // The first call was the rehearsal. Another second brings only the file, so the rehearsing has
  // stopped.
  expect(shell.answerImport.mock.calls.slice(1)).toEqual([["the reader's file", expect.any(Function)]]);
});
