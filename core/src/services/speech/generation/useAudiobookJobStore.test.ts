/*
 * Runs audiobook jobs from the store down to an in-memory database, with the bridge and the text
 * worker replaced by fakes that live in this process. A bake stops before each chapter until
 * `step` lets it go on, so a test can pause, cancel, replace or break a job at a known point and
 * then look at the job, the rows and the fake's files. `beforeEach` builds database, baker and
 * worker class anew, and `afterEach` cancels the job of book `b` before it closes the database.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type {
  ChapterReadyEvent,
  CorvaneBridge,
  PrebakeProgressEvent,
  PrebakeSentence,
  TtsBridge,
} from "#bridge/CorvaneBridge.ts";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import type { BookDetail } from "#core/data/backend/records/books.ts";
import type { HybridBooksRepository } from "#core/data/books/HybridBooksRepository.ts";
import { setRepositories } from "#core/data/repositories.ts";
import { installMemoryDatabase, type MemoryDatabase } from "#core/data/sqlite/testing/memoryBridge.ts";
import { forgetPersonalState } from "#core/session/onPersonLeaves.ts";
import { useAudiobookPlaybackStore } from "../playback/useAudiobookPlaybackStore.ts";
import { listAudiobookChapters, listBookAudiobooks } from "../rows/audiobookRows.ts";
import { listInstalledVoices, upsertInstalledVoice } from "../rows/voiceRows.ts";
import { useDamagedVoicesStore } from "../useDamagedVoicesStore.ts";
import { removeVoiceCascade } from "../voices/removeVoice.ts";
import { audioHash } from "./audioHash.ts";
import { deleteAudiobook, deleteBookAudiobooks } from "./deleteAudiobook.ts";
import { createPrebakeWorker, type ToPrebakeWorker } from "./prebakeText.ts";
import { endAudiobookJob, useAudiobookJobStore } from "./useAudiobookJobStore.ts";

/** Bakes a chapter whenever it is told to, as the main process does: a cancelled one ends at its next chapter. */
class FakeBaker {
  /**
   * Ids of the chapters with a file, by `bookId/voiceId/contentHash`. An id made twice stands here
   * twice.
   */
  files = new Map<string, string[]>();
  progress = new Set<(event: PrebakeProgressEvent) => void>();
  chapters = new Set<(event: ChapterReadyEvent) => void>();
  /** The sentences that can't be spoken, in each portion. */
  failed: string[] = [];
  bakes: { cancelled: boolean; next: PromiseWithResolvers<void> }[] = [];
  failure: Error | undefined;

  bridge: Partial<TtsBridge> = {
    previewVoice: async () => {
      if (this.failure) throw this.failure;
      return new Uint8Array();
    },
    onPrebakeProgress: (callback) => this.#subscribe(this.progress, callback),
    onChapterReady: (callback) => this.#subscribe(this.chapters, callback),
    // Takes no account of its arguments and marks every bake so far. The step is needed because a
    // bake looks at the mark after its wait.
    cancelPrebake: async () => {
      for (const bake of this.bakes) bake.cancelled = true;
      this.step();
    },
    deleteAudiobook: async (bookId, voiceId, contentHash) => {
      const name = [bookId, voiceId, contentHash].join("/");
      const bytes = (this.files.get(name)?.length ?? 0) * 1000;
      this.files.delete(name);
      return bytes;
    },
    prebake: async (bookId, voiceId, contentHash, sentences, baked = []) => {
      const bake = { cancelled: false, next: Promise.withResolvers<void>() };
      this.bakes.push(bake);
      const name = [bookId, voiceId, contentHash].join("/");
      const files = this.files.get(name) ?? [];
      this.files.set(name, files);
      const chapterIds = [...new Set(sentences.map(({ chapterId }) => chapterId))];
      for (const [seq, chapterId] of chapterIds.entries()) {
        // A chapter is skipped if both its row and its file are there, so one whose file was lost
        // is made again.
        if (baked.includes(chapterId) && files.includes(chapterId)) continue;
        // `done` and `total` count within the portion, and `seq` too: the caller has to work out
        // the place in the book.
        const event = { bookId, voiceId, done: seq, total: sentences.length, sentence: "One.", chapter: "I", etaMs: 1 };
        for (const listener of this.progress) listener(event);
        await bake.next.promise;
        // The next wait needs a new promise: the old one is settled, and the bake would run
        // through to its end.
        bake.next = Promise.withResolvers();
        // Checked before the file is added: a cancelled chapter leaves neither file nor event.
        if (bake.cancelled) throw new Error("prebake cancelled");
        if (this.failure) throw this.failure;
        files.push(chapterId);
        const chapter = { chapterId, file: `${chapterId}.wav`, durationMs: 10, vtt: "WEBVTT", seq, bytes: 1000 };
        for (const listener of this.chapters) listener({ bookId, voiceId, contentHash, ...chapter });
      }
      return { chapterCount: chapterIds.length, failed: this.failed, bytes: 0 };
    },
  };

  /** Lets every bake go on to its next chapter. */
  step(): void {
    // Resolving a promise again does nothing, so finished bakes can stay in the list. A step that
    // comes before the bake waits isn't lost: the wait then ends at once.
    for (const { next } of this.bakes) next.resolve();
  }

  #subscribe<Event>(listeners: Set<(event: Event) => void>, callback: (event: Event) => void) {
    listeners.add(callback);
    // The sets shrink back to 0 when a job has cleaned up, which several tests wait for.
    return () => listeners.delete(callback);
  }
}

/**
 * Four sentences in chapters of two, one and one. `Three.` starts at 9 + 2 = 11, and `Four.` at 11
 * + 6 + 2 = 19.
 */
const BOOK = {
  book: { id: "b", title: "Book", language: "en", content: "One. Two.\n\nThree.\n\nFour." },
  toc: [
    { title: "I", level: 1, charOffset: 0 },
    { title: "II", level: 1, charOffset: 11 },
    { title: "III", level: 1, charOffset: 19 },
  ],
} as BookDetail;
const KEY = { bookId: "b", voiceId: "anna", contentHash: audioHash(BOOK.book) };

let memory: MemoryDatabase;
/** How many workers are open, each of which holds the text of a whole book. */
let openTexts: number;
let baker: FakeBaker;
let detail: BookDetail;
const store = () => useAudiobookJobStore.getState();
const job = () => store().jobs.b;

beforeEach(() => {
  vi.spyOn(console, "info").mockReturnValue();
  memory = installMemoryDatabase();
  baker = new FakeBaker();
  (globalThis as { corvane?: Partial<CorvaneBridge> }).corvane!.tts = baker.bridge as TtsBridge;
  detail = BOOK;
  openTexts = 0;
  setRepositories({ books: { loadDetail: async () => detail } as unknown as typeof HybridBooksRepository });
  // A new class for each test, so a spy on its prototype ends with the test that set it.
  vi.stubGlobal(
    "Worker",
    class {
      onmessage?: (message: object) => void;
      #answer = createPrebakeWorker();
      postMessage(message: ToPrebakeWorker) {
        // Each chapter is a portion of its own, as if the book were long.
        const data =
          typeof message === "number"
            ? (this.#answer(0) as PrebakeSentence[]).filter(({ chapterId }) => chapterId === `ch-${message}`)
            : { ...this.#answer(message), portions: BOOK.toc.length };
        // The handler is looked up when the answer is due, as `ask` sets a new one for each
        // question.
        queueMicrotask(() => this.onmessage?.({ data }));
      }
      constructor() {
        openTexts += 1;
      }
      terminate() {
        openTexts -= 1;
      }
    },
  );
});
afterEach(() => {
  store().cancel("b");
  memory.close();
});

/**
 * The baker reports before it waits for its first chapter, so a total above 0 means that the bake
 * stands there and can be stepped.
 */
const isBaking = () => expect.poll(() => job()?.total).toBeGreaterThan(0);
const chapterIds = async () => (await listAudiobookChapters(KEY)).map((row) => row.chapter_id);

/** Bakes on until the job has that many chapters. */
async function bakeUntil(count: number): Promise<void> {
  await isBaking();
  // A job that is gone counts as having reached the number. So 99 means until the end, and suits
  // jobs that succeed: one that fails stays with its count, and this would go on until the test
  // times out.
  while ((job()?.baked ?? count) < count) {
    baker.step();
    await new Promise((resolve) => setTimeout(resolve, 1));
  }
}

async function bakeWhole(voiceId = "anna"): Promise<void> {
  const done = Promise.withResolvers<void>();
  // The callback is awaited besides: that the job has left the store doesn't by itself tell that
  // `onDone` has run.
  store().start("b", voiceId, 0, undefined, done.resolve);
  await bakeUntil(99);
  await done.promise;
}

test("a book's chapters can be played one by one, and at its end the audiobook is complete", async () => {
  const onChapter = vi.fn();
  store().start("b", "anna", 0, onChapter);
  await isBaking();
  expect(job()).toMatchObject({ phase: "generating", done: 0, total: 4, chapter: "I", sentence: "One.", baked: 0 });
  await bakeUntil(1);
  expect(onChapter).toHaveBeenCalledTimes(1);
  // The first portion had two sentences, and the second starts its own count at 0, which makes 2.
  await expect.poll(() => job()).toMatchObject({ done: 2, chapter: "I", baked: 1 });
  expect(await listBookAudiobooks("b")).toMatchObject([{ status: "partial", bytes: 1000, total_sentences: 4 }]);
  await bakeUntil(99);
  // `onChapter` is called once more than there are chapters.
  expect([job(), onChapter.mock.calls.length]).toEqual([undefined, 4]);
  expect([openTexts, baker.progress.size, baker.chapters.size]).toEqual([0, 0, 0]);
  expect(await listBookAudiobooks("b")).toMatchObject([{ status: "ready", bytes: 3000, done_sentences: 4 }]);
  const rows = await listAudiobookChapters(KEY);
  expect(await listAudiobookChapters(KEY, rows)).toEqual(rows);
  expect(rows).toMatchObject([
    { chapter_id: "ch-0", seq: 0, raw_start: 0, file: "ch-0.wav", duration_ms: 10 },
    { chapter_id: "ch-1", seq: 1, raw_start: 11 },
    { chapter_id: "ch-2", seq: 2, raw_start: 19 },
  ]);
});

test("a book's progress isn't that of another one, which the same voice speaks", async () => {
  store().start("b", "anna", 0);
  await isBaking();
  const other = { bookId: "other", voiceId: "anna", done: 3, total: 9, sentence: "Nine.", chapter: "X", etaMs: 1 };
  for (const listener of baker.progress) listener(other);
  // Nor does the progress of the voice which spoke before count.
  for (const listener of baker.progress) listener({ ...other, bookId: "b", voiceId: "emil" });
  expect(job()).toMatchObject({ done: 0, total: 4, chapter: "I" });
  // The last report names no chapter and no sentence: those before it stay.
  for (const listener of baker.progress) listener({ ...other, bookId: "b", chapter: "", sentence: "" });
  expect(job()).toMatchObject({ done: 3, chapter: "I", sentence: "One." });
  const chapter = { chapterId: "ch-0", file: "x.wav", durationMs: 1, vtt: "", seq: 0, bytes: 1 };
  for (const listener of baker.chapters) listener({ ...KEY, voiceId: "emil", ...chapter });
  expect([job()?.baked, await listBookAudiobooks("b")]).toEqual([0, []]);
});

test("a paused job goes on after what is there; a file that was lost is made again and counted once", async () => {
  const tryVoice = vi.spyOn(baker.bridge, "previewVoice");
  store().start("b", "anna", 0);
  await bakeUntil(2);
  store().pause("b");
  // The chapter listener is removed when the run winds up, so an empty set tells that the bake has
  // stopped.
  await expect.poll(() => baker.chapters.size).toBe(0);
  expect([job()?.phase, await chapterIds()]).toEqual(["paused", ["ch-0", "ch-1"]]);
  // Nothing went wrong: the voice needn't say anything.
  expect(tryVoice).not.toHaveBeenCalled();
  // Drops `ch-0` from the files but leaves its row. `KEY` lists its fields in the order of the
  // baker's names, so joining them gives the same name.
  baker.files.get(Object.values(KEY).join("/"))?.shift();
  await bakeWhole();
  // Four chapters were made in all, but 3 * 1000 bytes are counted: the second `ch-0` isn't added
  // to the first.
  expect(await listBookAudiobooks("b")).toMatchObject([{ status: "ready", bytes: 3000 }]);
});

test("what can't be spoken is missing in the count, in whatever part of the book it is", async () => {
  // The fake names this one failure for each of the three portions, so 4 - 3 = 1 sentence counts
  // as done. A count of the last portion alone would give 3.
  baker.failed = ["s"];
  await bakeWhole();
  expect(await listBookAudiobooks("b")).toMatchObject([{ done_sentences: 1, total_sentences: 4 }]);
});

test("a job that is given up while the next part of its text is being read makes no more of it", async () => {
  const reading = Promise.withResolvers<void>();
  const post = Worker.prototype.postMessage;
  const asked = vi.spyOn(Worker.prototype, "postMessage").mockImplementation(function (this: Worker, message) {
    // Holds back the second portion until `reading` is resolved; the book and the first portion go
    // through.
    if (message === 1) void reading.promise.then(() => post.call(this, message));
    else post.call(this, message);
  });
  store().start("b", "anna", 0);
  await isBaking();
  baker.step();
  await expect.poll(() => asked.mock.calls.flat()).toContain(1);
  // By now another voice has taken the place of the first.
  store().start("b", "emil", 0);
  let isOver = false;
  const ended = endAudiobookJob("b").then(() => {
    isOver = true;
  });
  // Five turns of the event loop give the job time to end too early, if it were going to.
  for (let turn = 0; turn < 5; turn += 1) await new Promise((resolve) => setTimeout(resolve));
  expect(isOver).toBe(false);
  reading.resolve();
  for (let turn = 0; turn < 5; turn += 1) await new Promise((resolve) => setTimeout(resolve));
  // The one bake is that of the first portion. Neither the second portion nor the new voice got as
  // far as the baker.
  expect(baker.bakes).toHaveLength(1);
  await ended;
});

test("a failure is told, and so is a chapter that could not be recorded", async () => {
  baker.failure = new Error("tts synth process exited");
  store().start("b", "anna", 0);
  await isBaking();
  baker.step();
  await expect.poll(() => job()?.phase).toBe("error");
  const damaged = () => [...useDamagedVoicesStore.getState().damaged];
  // `previewVoice` meets the same failure, which is how the voice comes to be seen as damaged.
  expect(damaged()).toEqual(["anna"]);
  await useDamagedVoicesStore.getState().check("emil");
  expect(damaged()).toEqual(["anna", "emil"]);
  useDamagedVoicesStore.setState(useDamagedVoicesStore.getInitialState());

  baker.failure = undefined;
  // The insert of the second chapter fails as on a full disk; the baker itself works again, so the
  // voice isn't to blame.
  await memory.database.run(
    "CREATE TRIGGER full BEFORE INSERT ON tts_audio WHEN NEW.seq = 1 BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END",
    [],
  );
  store().start("b", "anna", 0);
  await isBaking();
  // `bakeUntil` wouldn't end here, as a job in error stays in the store.
  while (job()?.phase === "generating") {
    baker.step();
    await new Promise((resolve) => setTimeout(resolve, 1));
  }
  // The failed write doesn't stop the bake: `ch-2` is made and recorded, and the error is raised
  // after the last portion.
  expect([await chapterIds(), damaged()]).toEqual([["ch-0", "ch-2"], []]);
  expect(job()).toMatchObject({ phase: "error", isDiskFull: true });
  expect(await listBookAudiobooks("b")).toMatchObject([{ status: "partial" }]);
});

test("a text that can't be cut is a failure, and nothing of it stays in memory", async () => {
  vi.spyOn(Worker.prototype, "postMessage").mockImplementation(function (this: Worker) {
    queueMicrotask(() => this.onerror?.({ message: "out of memory" } as ErrorEvent));
  });
  store().start("b", "anna", 0);
  await expect.poll(() => job()?.phase).toBe("error");
  expect(openTexts).toBe(0);
});

test("nothing more is made for whoever has signed out", async () => {
  store().start("b", "anna", 7);
  // The chapters that are there already count.
  expect(job()?.baked).toBe(7);
  await bakeUntil(8);
  forgetPersonalState();
  await expect.poll(() => baker.chapters.size).toBe(0);
  expect([job(), await chapterIds()]).toEqual([undefined, ["ch-0"]]);
});

test("a second start takes the first one's place", async () => {
  const onDone = vi.fn();
  store().start("b", "anna", 0, undefined, onDone);
  await isBaking();
  store().start("b", "emil", 0);
  await bakeUntil(1);
  expect(job()).toMatchObject({ voiceId: "emil", phase: "generating" });
  await bakeUntil(99);
  expect((await listBookAudiobooks("b")).map((row) => [row.voice_id, row.status])).toEqual([["emil", "ready"]]);
  expect(onDone).not.toHaveBeenCalled();
});

test("a new text costs the audio of the old one, but not that of another voice", async () => {
  await bakeWhole("anna");
  await bakeWhole("emil");
  // Another content gives another hash, so the audio under `KEY` is now of the old text.
  detail = { ...BOOK, book: { ...BOOK.book, content: "One. Two.\n\nThree.\n\nFive." } };
  baker.failure = new Error("tts synth process exited");
  store().start("b", "anna", 0);
  await expect.poll(() => job()?.phase).toBe("error");
  // The voice is tried before anything is deleted: since it fails, the old chapters are still
  // there to be heard.
  expect(await chapterIds()).toHaveLength(3);
  baker.failure = undefined;
  await bakeWhole("anna");
  const rows = await listBookAudiobooks("b");
  expect(rows.map((row) => row.voice_id).sort()).toEqual(["anna", "emil"]);
  // One set of files is left for each voice, and `KEY` has no chapters, as it stands for the old
  // text.
  expect([baker.files.size, await chapterIds()]).toEqual([2, []]);
});

test("parts that can't be joined to the rest of the book are made anew", async () => {
  store().start("b", "anna", 0);
  await bakeUntil(2);
  store().pause("b");
  await expect.poll(() => baker.chapters.size).toBe(0);
  // The text plans `ch-1` at 11, so 10 no longer joins.
  await memory.database.run("UPDATE tts_audio SET raw_start = 10 WHERE chapter_id = 'ch-1'", []);
  await bakeWhole();
  const rows = await listAudiobookChapters(KEY);
  expect(rows.map((row) => row.raw_start)).toEqual([0, 11, 19]);
  // If the files hadn't been deleted first, `ch-0` and `ch-1` would stand here twice.
  expect(baker.files.get(Object.values(KEY).join("/"))).toEqual(["ch-0", "ch-1", "ch-2"]);
});

test("a voice that is removed takes its own audio with it, also what is being made, and no other's", async () => {
  installMemoryPlatform();
  await bakeWhole("emil");
  await memory.database.exec(
    `INSERT INTO hybrid_books (id, user_id, server_id, title, language, content, created_at)
     VALUES ('b', 'ann', 'b', 'Book', 'en', '', 't')`,
  );
  store().start("b", "anna", 0);
  await bakeUntil(1);
  await upsertInstalledVoice({ id: "anna", name: "", lang: "de", langName: "", quality: "low", bytes: 1 });
  baker.bridge.removeVoice = vi.fn().mockRejectedValueOnce(new Error("in use")).mockResolvedValue(undefined);
  // Another voice goes on speaking.
  store().start("other", "emil", 0);
  // A voice whose files are still there can be removed again.
  await expect(removeVoiceCascade("anna")).rejects.toThrow("in use");
  // The voice's row has to outlast the failure, or there would be nothing left to remove it by.
  expect(await listInstalledVoices()).toHaveLength(1);
  await removeVoiceCascade("anna");
  expect(await listInstalledVoices()).toEqual([]);
  expect([job(), (await listBookAudiobooks("b")).map((row) => row.voice_id)]).toEqual([undefined, ["emil"]]);
  expect(store().jobs.other?.phase).toBe("generating");
  // Ended here because `afterEach` cancels book `b` alone.
  await endAudiobookJob("other");
  expect([...baker.files.keys()]).toContain(["b", "emil", KEY.contentHash].join("/"));
  expect([...baker.files.keys()]).not.toContain(["b", "anna", KEY.contentHash].join("/"));
  expect(vi.mocked(baker.bridge.removeVoice).mock.calls).toEqual([["anna"], ["anna"]]);
});

test("audio whose files can't be deleted is still listed, and can be deleted again", async () => {
  await bakeWhole();
  const remove = vi.spyOn(baker.bridge, "deleteAudiobook").mockRejectedValueOnce(new Error("in use"));
  await expect(deleteAudiobook(KEY)).rejects.toThrow("in use");
  // The files go before the row: deleted the other way round, nothing would point to files that
  // stayed behind.
  expect(await listBookAudiobooks("b")).toHaveLength(1);
  await deleteAudiobook(KEY);
  expect([remove.mock.calls.length, await listBookAudiobooks("b")]).toEqual([2, []]);
});

test("audio that is deleted while it is made stays deleted", async () => {
  store().start("b", "anna", 0);
  await bakeUntil(1);
  const another = { ...KEY, bookId: "other", title: "Other", rows: [], chapters: [] };
  useAudiobookPlaybackStore.getState().loadTrack(another);
  // The 1000 bytes are the one chapter that was finished.
  expect(await deleteAudiobook(KEY)).toBe(1000);
  expect(useAudiobookPlaybackStore.getState().track).toBe(another);
  expect([job(), baker.files.size, await listBookAudiobooks("b"), await chapterIds()]).toEqual([undefined, 0, [], []]);
  await bakeWhole("emil");
  await bakeWhole("anna");
  // One voice's audiobook can be deleted while another voice speaks.
  store().start("b", "jan", 0);
  await bakeUntil(1);
  await deleteAudiobook({ ...KEY, voiceId: "emil" });
  expect(job()).toMatchObject({ voiceId: "jan", phase: "generating" });
  useAudiobookPlaybackStore.getState().loadTrack({ ...KEY, title: "Book", rows: [], chapters: [] });
  // This goes over every voice: it ends the job of `jan`, deletes what `anna` has left and unloads
  // the track, which is of this book.
  await deleteBookAudiobooks("b");
  expect(job()).toBeUndefined();
  expect([baker.files.size, await listBookAudiobooks("b")]).toEqual([0, []]);
  expect(useAudiobookPlaybackStore.getState().track).toBeNull();
});
