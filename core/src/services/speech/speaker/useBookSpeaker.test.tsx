// @vitest-environment happy-dom
import { act } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { CorvaneBridge, TtsBridge } from "#bridge/CorvaneBridge.ts";
import { loadMessages } from "#core/base/locale/messages.ts";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import type { Book } from "#core/data/backend/records/books.ts";
import { installMemoryDatabase, type MemoryDatabase } from "#core/data/sqlite/testing/memoryBridge.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { settle } from "#design/testing/render.ts";
import { type PrebakeJob, useAudiobookJobStore } from "../generation/useAudiobookJobStore.ts";
import { appendChapter, markAudiobookStatus } from "../rows/audiobookRows.ts";
import { setDefaultVoice, upsertInstalledVoice } from "../rows/voiceRows.ts";
import { useBookVoiceStore } from "../useBookVoiceStore.ts";
import { useDamagedVoicesStore } from "../useDamagedVoicesStore.ts";
import { languageMatches } from "./loadSpeakerData.ts";
import { type BookSpeaker, speakerState, useBookSpeaker } from "./useBookSpeaker.ts";
import { type ReaderAudioNotice, useReaderAudioNotice } from "./useReaderAudioNotice.ts";

let memory: MemoryDatabase;
let root: Root;
let speaker: BookSpeaker;
let notice: ReaderAudioNotice;

function Speaker({ error = null, ungenerated = false }: { error?: string | null; ungenerated?: boolean }) {
  speaker = useBookSpeaker("b", "de");
  notice = useReaderAudioNotice({ error, ungenerated }, speaker);
  return null;
}

async function show(audio: { error?: string; ungenerated?: boolean } = {}): Promise<void> {
  await act(async () => root.render(<Speaker {...audio} />));
  await until(() => !speaker.loading);
}

/** Waits in many short `act`s, since React shows what was read only when one ends. */
async function until(isSo: () => boolean): Promise<void> {
  while (!isSo()) await act(() => new Promise((resolve) => setTimeout(resolve, 1)));
}

const install = (id: string, lang: string, quality: string) =>
  upsertInstalledVoice({ id, name: id, lang, langName: "", quality, bytes: 1 });

const setJob = (phase: PrebakeJob["phase"], progress = { done: 1, total: 3, chapter: "I" }) =>
  useAudiobookJobStore.setState({
    jobs: { b: { bookId: "b", voiceId: "anna", phase, ...progress, sentence: "", baked: 2 } },
  });

beforeEach(async () => {
  vi.stubGlobal("IS_REACT_ACT_ENVIRONMENT", true);
  vi.spyOn(console, "info").mockReturnValue();
  installMemoryPlatform();
  await loadMessages("en");
  memory = installMemoryDatabase();
  useReaderStore.setState({ book: { id: "b", language: "de" } as Book });
  useAudiobookJobStore.setState({ jobs: {} });
  useBookVoiceStore.setState({ byBook: {} });
  root = createRoot(document.createElement("div"));
});
afterEach(() => {
  act(() => root.unmount());
  memory.close();
});

test("the default voice of the language speaks, or the best, until another is chosen, also when that one is gone", async () => {
  for (const [id, lang, quality] of [
    ["emil", "de_DE", "low"],
    ["anna", "de_AT", "medium"],
    ["marie", "fr_FR", "high"],
  ] as const) {
    await install(id, lang, quality);
  }
  await show();
  expect([speaker.voices.map(({ voice_id }) => voice_id), speaker.selectedVoice]).toEqual([["anna", "emil"], "anna"]);
  act(() => speaker.selectVoice("emil"));
  expect(speaker.selectedVoice).toBe("emil");
  act(() => speaker.selectVoice("removed"));
  await until(() => speaker.selectedVoice === "anna");

  await setDefaultVoice("emil", "de_DE");
  useBookVoiceStore.setState({ byBook: {} });
  await until(() => speaker.selectedVoice === "emil");
  await markAudiobookStatus({ bookId: "b", voiceId: "anna", contentHash: "h" }, "ready", 3, 3);
  act(() => root.render(null));
  await show();
  expect(speaker.selectedVoice).toBe("anna");
});

test("a voice that is chosen while another is making the audio goes on with it, unless it has spoken the book already", async () => {
  const start = vi.spyOn(useAudiobookJobStore.getState(), "start").mockReturnValue();
  for (const voice of ["anna", "emil", "uwe"]) await install(voice, "de_DE", "low");
  await markAudiobookStatus({ bookId: "b", voiceId: "uwe", contentHash: "h" }, "ready", 3, 3);
  useBookVoiceStore.setState({ byBook: { b: "anna" } });
  await show({ ungenerated: true });
  act(() => setJob("generating"));
  act(() => speaker.selectVoice("uwe"));
  await until(() => speaker.ready);
  // The one that is being made is another voice's, and can't be waited for.
  expect([speaker.phase, notice.action?.testId, start.mock.calls]).toEqual(["idle", "reader-notice-generate", []]);
  act(() => speaker.selectVoice("anna"));
  expect(speaker.phase).toBe("generating");
  act(() => speaker.selectVoice("emil"));
  expect(start.mock.calls.map(([bookId, voiceId]) => [bookId, voiceId])).toEqual([["b", "emil"]]);
});

test.each([
  ["de_AT", "de", true],
  ["pt_BR", "PT-pt", true],
  ["de_DE", "en", false],
])("a voice of %s reads a book in %s: %s", (voice, book, isFit) => expect(languageMatches(voice, book)).toBe(isFit));

test("the player says why there is nothing to hear, and what can be done", async () => {
  const { visited } = installMemoryPlatform();
  const said = () => [notice.text, notice.action?.testId];
  act(() => root.render(<Speaker />));
  // It isn't known yet whether there are voices.
  expect(said()).toEqual(["", undefined]);
  await show();
  expect(said()).toEqual(["No voice installed for German yet", "reader-notice-voices"]);
  notice.action?.onClick();
  expect(visited).toEqual(["/voices"]);
  await install("anna", "de_DE", "low");
  act(() => root.render(null));
  await show();
  expect(said()).toEqual(["This chapter isn't generated yet", "reader-notice-generate"]);

  const notCounted = { done: 0, total: 0, chapter: "" };
  act(() => setJob("generating", notCounted));
  expect(said()).toEqual(["Preparing…", "reader-notice-pause"]);
  act(() => setJob("paused", notCounted));
  expect(said()).toEqual(["Paused", "reader-notice-resume"]);
  act(() => setJob("generating"));
  expect([...said(), notice.baked]).toEqual(["Generating I · 1 / 3 sentences", "reader-notice-pause", 33]);
  // To choose the voice once more doesn't stop it.
  act(() => speaker.selectVoice("anna"));
  expect(speaker.phase).toBe("generating");
  act(() => notice.action?.onClick());
  expect(speaker).toMatchObject({ phase: "paused", bakedChapters: 2, progress: { done: 1 } });
  expect(said()).toEqual(["Generation paused · 1 / 3 sentences", "reader-notice-resume"]);
  act(() => setJob("error"));
  expect(said()).toEqual(["This chapter isn't generated yet", undefined]);
  act(() =>
    useAudiobookJobStore.setState(({ jobs }) => ({ jobs: { b: { ...jobs.b, isDiskFull: true } as PrebakeJob } })),
  );
  expect(said()).toEqual(["There is no room left on the disk. Free some up and try again.", "reader-notice-retry"]);
  act(() => useDamagedVoicesStore.setState({ damaged: new Set(["anna"]) }));
  expect(said()).toEqual(["This voice couldn’t speak. Install it again.", "reader-notice-voices"]);
  act(() => speaker.selectVoice("anna"));
  expect(said()).toEqual(["This chapter isn't generated yet", "reader-notice-generate"]);

  await markAudiobookStatus({ bookId: "b", voiceId: "anna", contentHash: "h" }, "partial", 0, 3);
  act(() => setJob("generating"));
  await until(() => speaker.partial);
  expect(speaker.ready).toBe(false);
  expect(said()).toEqual(["", undefined]);
  await show({ ungenerated: true });
  expect(said()[1]).toBe("reader-notice-pause");
  await show({ error: "Broken" });
  expect(said()).toEqual(["Broken", undefined]);
});

test("the voice that a book is spoken in stays chosen, and its window closes when all is made", async () => {
  const start = vi.spyOn(useAudiobookJobStore.getState(), "start").mockReturnValue();
  for (const voice of ["anna", "emil"]) await install(voice, "de_DE", "low");
  const audio = { file: "ch.wav", durationMs: 1, vtt: "", bytes: 1, bookId: "b", voiceId: "emil", contentHash: "h" };
  for (const seq of [0, 1]) {
    await appendChapter({ totalSentences: 3, rawStart: seq, chapter: { ...audio, chapterId: `ch-${seq}`, seq } });
  }
  await show();
  expect(speaker.selectedVoice).toBe("emil");
  act(() => speaker.toggleOpen());
  act(() => speaker.generate("emil"));
  expect([speaker.selectedVoice, speaker.open, start.mock.calls[0]?.slice(0, 3)]).toEqual([
    "emil",
    true,
    ["b", "emil", 2],
  ]);
  act(() => start.mock.calls[0]?.[4]?.());
  expect(speaker.open).toBe(false);
});

test("deleted audio is gone from the book at once", async () => {
  const deleteAudiobook = vi.fn(async () => 2000);
  const { corvane } = globalThis as { corvane?: Partial<CorvaneBridge> };
  corvane!.tts = { deleteAudiobook } as Partial<TtsBridge> as TtsBridge;
  await markAudiobookStatus({ bookId: "b", voiceId: "anna", contentHash: "h" }, "ready", 3, 3);
  await show();
  expect(speaker.ready).toBe(true);
  // The audio of a voice that was chosen for a moment may be found later than that of the next one.
  for (const voice of ["anna", "emil"]) act(() => speaker.selectVoice(voice));
  await settle();
  expect(speaker.ready).toBe(false);
  act(() => speaker.selectVoice("anna"));
  await until(() => speaker.ready);
  act(() => speaker.toggleOpen());
  expect(await act(() => speaker.deleteAudio())).toBe(2000);
  expect(speaker.open).toBe(false);
  expect(deleteAudiobook).toHaveBeenCalledWith("b", "anna", "h");
  await until(() => !speaker.ready);
});

test("a book's card tells in one word how far its voice is", () => {
  const audio = { ready: false, partial: false };
  const states: Partial<BookSpeaker>[] = [
    { ...audio, phase: "idle" },
    { ...audio, phase: "idle", partial: true },
    { ...audio, phase: "error", partial: true },
    { ...audio, phase: "generating", partial: true },
    { ...audio, phase: "paused" },
    { ...audio, phase: "idle", ready: true },
  ];
  const words = states.map((state) => speakerState(state as BookSpeaker));
  expect(words).toEqual(["idle", "partial", "partial", "generating", "paused", "ready"]);
});
