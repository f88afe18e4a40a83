// @vitest-environment happy-dom
import { act } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import type { Book } from "#core/data/backend/records/books.ts";
import type { VocabularyEntry } from "#core/data/backend/records/vocabulary.ts";
import { installMemoryDatabase, type MemoryDatabase } from "#core/data/sqlite/testing/memoryBridge.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { audioHash } from "#core/speech/generation/audioHash.ts";
import { type PrebakeJob, useAudiobookJobStore } from "#core/speech/generation/useAudiobookJobStore.ts";
import { useAudiobookPlaybackStore } from "#core/speech/playback/useAudiobookPlaybackStore.ts";
import { appendChapter } from "#core/speech/rows/audiobookRows.ts";
import { upsertInstalledVoice } from "#core/speech/rows/voiceRows.ts";
import type { ResolvedTocEntry } from "#core/text/chapters/tocResolution.ts";
import { enrichText } from "#core/text/enrichment/enrichText.ts";
import { enrichHere } from "#core/text/enrichment/testing/enrichHere.ts";
import { buildPage } from "#core/text/pages/pages.ts";
import { byTestId, click, pointer, settle } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { ReaderParagraphs } from "../page-text/ReaderParagraphs.tsx";
import { ListenToggle } from "./ListenToggle.tsx";
import { ReaderAudioPlayer } from "./ReaderAudioPlayer.tsx";
import { attachSilentElement } from "./testing/silentElement.ts";

/** Each sentence has a page, each chapter two. A word takes a second. */
const CHAPTERS = [
  "Es war kalt. Anna ging heim. ",
  "Der Wald schwieg. Otto rief leise. ",
  "Niemand kam je. Dann schlief er. ",
];
const TEXT = CHAPTERS.join("");
const starts = CHAPTERS.map((_, at) => CHAPTERS.slice(0, at).join("").length);

const ANNA = { id: "w1", word: "Anna", baseForm: "Anna", language: "de", forms: ["Anna"] } as VocabularyEntry;

let memory: MemoryDatabase;
let element: HTMLAudioElement;
/** The ids of the parts that the player was told of. */
const parts = new Set<string>();
/** The work that waits for the next frame. No frame ever comes in this test. */
const frames = new Set<number>();

/** Makes a chapter of the book's audio. */
async function bake(chapter: number): Promise<void> {
  const words = [...CHAPTERS[chapter]!.matchAll(/\p{L}+/gu)];
  const cues = words.map(
    ({ 0: word, index }, at) => `r${starts[chapter]! + index}\n00:0${at}.000 --> 00:0${at + 1}.000\n${word}`,
  );
  const key = { bookId: "b", voiceId: "anna", contentHash: audioHash({ content: TEXT }) };
  const file = {
    chapterId: `ch-${chapter}`,
    file: `${chapter}.wav`,
    durationMs: 6000,
    vtt: cues.join("\n\n"),
    seq: chapter,
    bytes: 1,
  };
  await appendChapter({ totalSentences: 6, rawStart: starts[chapter]!, chapter: { ...key, ...file } });
}

function Reader() {
  const { book, currentPage, classifiedParagraphs, markedWordsMap } = useReaderStore();
  if (!book) return null;
  return (
    <>
      <ListenToggle />
      <div data-testid="reader-page">
        <ReaderParagraphs paragraphs={classifiedParagraphs} page={currentPage} markedWords={markedWordsMap} />
      </div>
      <ReaderAudioPlayer />
    </>
  );
}

beforeEach(async () => {
  vi.spyOn(console, "info").mockReturnValue();
  installMemoryPlatform();
  memory = installMemoryDatabase();
  enrichHere();
  for (const chapter of [0, 1]) await bake(chapter);
  for (const id of ["anna", "emil"]) {
    await upsertInstalledVoice({ id, name: id, lang: "de_DE", langName: "", quality: "low", bytes: 1 });
  }
  const pages = [...enrichText(TEXT, { stored: [], manual: [] })].flat().map((sentence, at) => ({
    ...buildPage(at + 1, [{ ...sentence, sentenceIdx: at, contentHash: "h", pageNumber: at + 1 }], 20),
  }));
  const store = useReaderStore.getState();
  store.setBook({ id: "b", title: "Book", language: "de", content: TEXT } as Book);
  useReaderStore.setState({
    // For the reader, the second chapter begins with the third part.
    toc: [0, 2].map((part) => ({ title: "", rawStart: starts[part]! }) as ResolvedTocEntry),
    rawApiToc: starts.map((charOffset, at) => ({ title: `Kapitel ${at}`, level: 1, charOffset })),
    sentenceReader: { awaitPage: async (page: number) => pages[page - 1]!, totalPages: () => pages.length } as never,
    pageIndex: { pages: pages.map(({ pageNumber, rawStart }, at) => ({ pageNumber, rawStart, firstSentenceIdx: at })) },
    totalPages: pages.length,
    paginationState: "ready",
  });
  store.setCurrentPage(pages[0]!);
  element = attachSilentElement();
  frames.clear();
  vi.stubGlobal("requestAnimationFrame", () => Math.max(...frames.add(frames.size + 1)));
  vi.stubGlobal("cancelAnimationFrame", (frame: number) => frames.delete(frame));
  parts.clear();
  useAudiobookPlaybackStore.subscribe(({ track }) => {
    for (const { chapterId } of track?.chapters ?? []) parts.add(chapterId);
  });
  await showScreen(<Reader />);
});
afterEach(() => {
  memory.close();
  vi.unstubAllGlobals();
});

/** All that somebody sees and hears of the voice. */
function scene(): string {
  const text = (selector: string) => document.querySelector(selector)?.textContent;
  const button = (name: string) => {
    const { disabled, innerHTML } = byTestId<HTMLButtonElement>(`dock-${name}`);
    return disabled ? "-" : /#icon-(?:chevron-)?([a-z]+)/.exec(innerHTML)?.[1];
  };
  const lit = [".el-word-hi", ".el-sent-hi"].map((words) => document.querySelectorAll(words).length);
  return [
    `page ${useReaderStore.getState().currentPage?.pageNumber}`,
    element.paused ? "silent" : `${element.src.at(-5)} at ${element.currentTime}`,
    `${text(".el-word-hi") ?? "-"} ${lit}`,
    `${text(".corvane-dock-sentence")}${document.querySelector(".corvane-dock-busy") ? " …" : ""}`,
    text(".corvane-dock-time"),
    ["prev", "play", "next"].map(button).join(" "),
    byTestId("listen-btn").textContent,
  ].join(" | ");
}

/** Does one thing after the other, and says what is to be seen and heard then. */
const look = async (...steps: (() => unknown)[]) => {
  for (const step of steps) await act(async () => void (await step()));
  await settle();
  return scene();
};

const press = (button: string) => () => byTestId(button).click();
const turnTo = (page: number) => () => useReaderStore.getState().goToPage(page);
const speakUntil = (seconds: number) => () => {
  element.currentTime = seconds;
  useAudiobookPlaybackStore.getState()._onTime(seconds, 6);
};

const pressTimelineAt = (part: number) => () => {
  const timeline = byTestId("dock-scrubber");
  vi.spyOn(timeline, "getBoundingClientRect").mockReturnValue(new DOMRect(0, 0, 100, 10));
  timeline.dispatchEvent(new MouseEvent("click", { clientX: part * 100, bubbles: true }));
};

test("an evening with a book that is read aloud while it is still being made", async () => {
  const making = (baked: number) => () => {
    const job = { bookId: "b", voiceId: "anna", phase: "generating", done: 4, total: 6, chapter: "III", sentence: "" };
    useAudiobookJobStore.setState({ jobs: { b: { ...job, baked } as PrebakeJob } });
  };
  const follow = () => document.querySelector<HTMLElement>(".corvane-dock-follow")!.click();
  const play = press("dock-play");
  byTestId("listen-btn").focus();
  for (const [what, steps, expected] of [
    [
      "the player opens",
      [press("listen-btn")],
      "page 1 | silent | Es 1,3 | Es war kalt. | 00:00 / 00:18 | - play right | Paused",
    ],
    [
      "the voice begins with the page",
      [play, speakUntil(1.5)],
      "page 1 | 0 at 1.5 | war 1,3 | Es war kalt. | 00:01 / 00:18 | - pause right | Reading aloud",
    ],
    [
      "the page follows it",
      [speakUntil(3.5)],
      "page 2 | 0 at 3.5 | Anna 1,3 | Anna ging heim. | 00:03 / 00:18 | - pause right | Reading aloud",
    ],
    [
      "a word is looked up",
      [() => useReaderStore.getState().setSelectedWord("Anna")],
      "page 2 | silent | Anna 1,3 | Anna ging heim. | 00:03 / 00:18 | - play right | Paused",
    ],
    [
      "and marked",
      [() => useReaderStore.getState().addVocabularyEntry(ANNA)],
      "page 2 | silent | Anna 1,3 | Anna ging heim. | 00:03 / 00:18 | - play right | Paused",
    ],
    [
      "the reader turns away from the voice, which goes on",
      [turnTo(4)],
      "page 4 | 0 at 3.5 | - 0,0 |  | 00:03 / 00:18 | - pause right | Reading aloud",
    ],
    [
      "it is stopped, and its page is looked for",
      [play, follow],
      "page 2 | silent | Anna 1,3 | Anna ging heim. | 00:03 / 00:18 | - play right | Paused",
    ],
    [
      "it is left once more, and followed again",
      [play, turnTo(4), follow],
      "page 2 | 0 at 3.5 | Anna 1,3 | Anna ging heim. | 00:03 / 00:18 | - pause right | Reading aloud",
    ],
    [
      "it is stopped, and goes on where it was",
      [play, play],
      "page 2 | 0 at 3.5 | Anna 1,3 | Anna ging heim. | 00:03 / 00:18 | - pause right | Reading aloud",
    ],
    [
      "it is stopped, and begins with another page",
      [play, turnTo(4), play],
      "page 4 | 1 at 3 | Otto 1,3 | Otto rief leise. | 00:09 / 00:18 | left pause right | Reading aloud",
    ],
    [
      "the next chapter isn't there yet",
      [making(2), () => element.dispatchEvent(new Event("ended"))],
      "page 4 | silent | - 0,0 | Generating III · 4 / 6 sentences … | 00:00 / 00:00 | left - - | Paused",
    ],
    [
      "it is heard as soon as it is there",
      [() => bake(2), making(3), settle],
      "page 5 | 2 at 0 | Niemand 1,3 | Niemand kam je. | 00:12 / 00:18 | left pause - | Reading aloud",
    ],
    [
      "the chapter before is heard again",
      [press("dock-prev")],
      "page 1 | 0 at 0 | Es 1,3 | Es war kalt. | 00:00 / 00:18 | - pause right | Reading aloud",
    ],
    [
      "another place is looked for in silence",
      [play, pressTimelineAt(0.75)],
      "page 1 | silent | - 0,0 |  | 00:13 / 00:18 | left play - | Paused",
    ],
    [
      "the voice goes on there",
      [play],
      "page 5 | 2 at 1.5 | kam 1,3 | Niemand kam je. | 00:13 / 00:18 | left pause - | Reading aloud",
    ],
    [
      "its file is gone",
      [() => useAudiobookPlaybackStore.getState()._onError("audio-error")],
      "page 5 | 2 at 1.5 | kam 1,3 | Audio file missing — regenerate the audiobook. | 00:13 / 00:18 | left play - | Paused",
    ],
  ] as const) {
    expect(await look(...steps), what).toBe(expected);
  }

  expect([...parts]).toEqual(["ch-0", "ch-1", "ch-2"]);
  // The system shows the book's title beside its own buttons.
  expect(useAudiobookPlaybackStore.getState().track?.title).toBe("Book");

  const isOpen = (what: string) => document.querySelector(`[data-testid=${what}]`) !== null;
  await look(press("dock-voice"));
  const chosen = document.querySelectorAll("[data-testid=dock-voice-panel] [aria-pressed=true]");
  expect(Array.from(chosen, ({ textContent }) => textContent)).toEqual(["annalow"]);
  pointer(byTestId("reader-page"), "pointerdown", 0, 0);
  expect(isOpen("dock-voice-panel")).toBe(false);
  click(document.querySelector<HTMLElement>(".corvane-dock-close")!);
  expect([isOpen("audio-dock"), document.activeElement]).toEqual([false, byTestId("listen-btn")]);

  await look(press("listen-btn"), play);
  click(byTestId("listen-btn"));
  expect([isOpen("audio-dock"), element.paused]).toEqual([false, true]);
  await look(press("listen-btn"), play);
  expect([element.paused, frames.size]).toEqual([false, 1]);
  act(() => useReaderStore.getState().setBook(null));
  expect([element.paused, frames.size]).toEqual([true, 0]);
});
