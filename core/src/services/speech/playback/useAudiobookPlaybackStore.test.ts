/*
 * Drives the real playback store with a fake audio element and checks both the store's state and
 * what the element was told. Calls go from the store to the element, and the element reports back
 * through `_onPlay` and `_onTime`, as the events of a real one would. The fake reports
 * synchronously, so most results can be read right after a call. Before each test the state is
 * reset and a new element attached; `attach` matters here, since it also clears the store's
 * remembered address, which lies outside the state.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { forgetPersonalState } from "#core/session/onPersonLeaves.ts";
import type { ChapterRow } from "../rows/audiobookRows.ts";
import { audiobookMediaUrl } from "./audiobookMediaUrl.ts";
import { type AudiobookTrack, useAudiobookPlaybackStore } from "./useAudiobookPlaybackStore.ts";

/** What the store uses of an audio element. As in the browser, `src` comes back in another form. */
class FakeAudio extends EventTarget {
  paused = true;
  currentTime = 0;
  playbackRate = 1;
  defaultPlaybackRate = 1;
  sources: string[] = [];
  /**
   * While set, `play()` rejects with this error and the element stays paused.
   */
  refusal: Error | undefined;
  /**
   * As in a browser, a new source starts at 0 and with the default rate. A speed that was set as
   * `playbackRate` alone would be lost with the next chapter.
   */
  set src(address: string) {
    this.sources.push(address);
    this.currentTime = 0;
    this.playbackRate = this.defaultPlaybackRate;
  }
  /**
   * Never equals the address that was set, so a store that compared `el.src` with its own address
   * would load the file again at each toggle.
   */
  get src() {
    return `https://elsewhere/${this.sources.at(-1)}`;
  }
  removeAttribute() {
    this.sources = [];
  }
  load() {}
  /**
   * The body runs synchronously up to its end, so `paused` and `isPlaying` have changed by the
   * time the store's call returns.
   */
  async play() {
    if (this.refusal) throw this.refusal;
    this.paused = false;
    player()._onPlay(true);
  }
  pause() {
    this.paused = true;
    player()._onPlay(false);
  }
}

/**
 * Reads the state anew at each call; a state object that was kept would go on showing old values.
 */
const player = () => useAudiobookPlaybackStore.getState();
let audio: FakeAudio;

beforeEach(() => {
  vi.spyOn(console, "info").mockReturnValue();
  audio = new FakeAudio();
  // `seek` dispatches this event itself, which is how a new time gets into the state. The duration
  // is fixed at 60, whatever the row says.
  audio.addEventListener("timeupdate", () => player()._onTime(audio.currentTime, 60));
  useAudiobookPlaybackStore.setState(useAudiobookPlaybackStore.getInitialState());
  player().attach(audio as unknown as HTMLAudioElement);
});

/** Three chapters of 100 characters. A word stands at every tenth and takes `pace` seconds. */
function track({ bookId = "b 1", voiceId = "anna", baked = [0, 1], pace = 1 } = {}): AudiobookTrack {
  // Fills in seconds only, so times have to stay below 60; with ten words that allows a `pace`
  // under 6.
  const time = (seconds: number) => `00:00:${String(seconds).padStart(2, "0")}.000`;
  const row = (seq: number): ChapterRow => ({
    chapter_id: `ch-${seq}`,
    seq,
    raw_start: seq * 100,
    file: `ch-${seq}.wav`,
    duration_ms: 10_000 * pace,
    vtt: `WEBVTT\n\n${[...Array(10).keys()]
      .map((word) => `r${seq * 100 + word * 10}\n${time(word * pace)} --> ${time((word + 1) * pace)}\nword`)
      .join("\n\n")}\n`,
  });
  // All three chapters are listed whatever is baked, so by default `ch-2` belongs to the book but
  // has no file.
  return {
    ...{ bookId, voiceId, contentHash: "h", title: "Book" },
    rows: baked.map(row),
    chapters: [0, 1, 2].map((seq) => ({ chapterId: `ch-${seq}`, rawStart: seq * 100 })),
  };
}

test("each part of an address is encoded by itself", () => {
  expect(audiobookMediaUrl({ bookId: "b 1", voiceId: "de_DE-x", contentHash: "h" }, "ch-0.wav")).toBe(
    "media://corvane/audiobooks/b%201/de_DE-x/h/ch-0.wav",
  );
});

// The first `toggle` loads the file at 3. The later pair pauses and resumes at 5, ignoring its
// argument because the address is already loaded. `playFromPage` pauses a running voice too, but
// then starts at 7 without setting the source again.
test("a chapter that is loaded goes on where it stopped; any other begins where it is told", async () => {
  player().loadTrack(track());
  player().toggle(3);
  expect([audio.sources.length, audio.currentTime, audio.paused]).toEqual([1, 3, false]);
  audio.currentTime = 5;
  player().toggle(3);
  player().toggle(3);
  expect([audio.sources.length, audio.currentTime, audio.paused]).toEqual([1, 5, false]);
  player().playFromPage(7);
  player().playFromPage(7);
  expect([audio.sources.length, audio.currentTime, audio.paused]).toEqual([1, 7, false]);
});

test("playing runs on into the next chapter, and waits at one that is not baked", () => {
  player().loadTrack(track());
  player().toggle(0);
  player().setSpeed(1.5);
  player()._onTime(10, 10);
  // Set directly, so that the element has stopped at its end without `_onPlay(false)`;
  // `handleEnded` must start the next chapter without asking whether the element is playing.
  audio.paused = true;
  player().handleEnded();
  expect(audio.paused).toBe(false);
  // The new chapter doesn't begin with the time at which the last one ended.
  expect(player()).toMatchObject({ activeChapterId: "ch-1", currentTime: 0 });
  expect([audio.sources.length, audio.playbackRate]).toEqual([2, 1.5]);
  player()._onTime(10, 10);
  player().handleEnded();
  expect(player()).toMatchObject({ activeChapterId: "ch-2", isPlaying: false, currentTime: 0 });
  expect(audio.sources).toHaveLength(2);
  // At the end of the book, the player stays there.
  player()._onTime(10, 10);
  player().handleEnded();
  expect(player()).toMatchObject({ activeChapterId: "ch-2", currentTime: 10 });
});

// `ch-2` has no row, so `load` pauses and returns before it touches the source or the time: the
// element keeps `ch-1` at 4. Going back finds that address still loaded and just rewinds to 0.
test("a chapter without a file becomes the active one in silence, and the last one stays where it was", () => {
  player().loadTrack(track());
  player().goChapter("ch-1", true, 4);
  player().next();
  expect([player().activeChapterId, audio.sources.length, audio.currentTime, player().isPlaying]).toEqual([
    "ch-2",
    1,
    4,
    false,
  ]);
  player().next();
  expect(player().activeChapterId).toBe("ch-2");
  player().prev();
  expect([player().activeChapterId, audio.currentTime]).toEqual(["ch-1", 0]);
});

// The headings 0 and 200 make `ch-0` and `ch-2` beginnings, with `ch-1` inside the first chapter.
// Back from `ch-1` therefore leads to `ch-0`. Without headings, each part is a step of its own.
test("the next chapter is the next of the contents, not the next file; back leads to the beginning of this one first", () => {
  const book = track({ baked: [0, 1, 2] });
  const [, second, third] = book.chapters;
  player().loadTrack({ ...book, headings: [0, third!.rawStart] });
  player().next();
  expect(player().activeChapterId).toBe(third!.chapterId);
  player().goChapter(second!.chapterId, true);
  player().prev();
  expect(player().activeChapterId).toBe(book.chapters[0]!.chapterId);
  player().loadTrack({ ...book, headings: [] });
  player().next();
  expect(player().activeChapterId).toBe(second!.chapterId);
});

test("another book begins with its first chapter, and silently", () => {
  player().loadTrack(track());
  player().goChapter("ch-1", true, 4);
  // Same voice and content hash: the track is replaced to take in the new row, and the element
  // isn't touched.
  player().loadTrack(track({ baked: [0, 1, 2] }));
  expect([player().activeChapterId, player().currentTime, audio.paused]).toEqual(["ch-1", 4, false]);
  player().loadTrack(track({ bookId: "b2" }));
  expect([player().activeChapterId, player().currentTime, audio.paused]).toEqual(["ch-0", 0, true]);

  // The next person to sign in doesn't hear the book either.
  player().toggle(0);
  forgetPersonalState();
  expect([player().track, audio.paused, audio.sources]).toEqual([null, true, []]);
});

test("another voice goes on with the word that was being spoken, or waits where it has no audio", () => {
  player().loadTrack(track());
  player().goChapter("ch-1", true, 4);
  // Second 4 of `ch-1` is the word at raw offset 140. At two seconds a word, the new voice speaks
  // it at second 8.
  player().loadTrack(track({ voiceId: "emil", pace: 2 }));
  expect([audio.sources.at(-1), audio.currentTime, audio.paused]).toEqual([
    "media://corvane/audiobooks/b%201/emil/h/ch-1.wav",
    8,
    false,
  ]);
  player().loadTrack(track({ baked: [0] }));
  expect([player().activeChapterId, audio.paused, audio.sources.length]).toEqual(["ch-1", true, 2]);
  // A player that was silent stays so with another voice.
  player().loadTrack(track({ voiceId: "emil" }));
  expect([player().activeChapterId, audio.paused]).toEqual(["ch-1", true]);
});

test("seeking is seen at once, also while nothing plays", () => {
  player().loadTrack(track());
  player().goChapter("ch-0", false, 4);
  // Ignored, since the duration is still 0 and a fraction of it would jump to the beginning.
  player().seekFraction(0.5);
  expect(audio.currentTime).toBe(4);
  player()._onTime(0, 60);
  // Clamped to 1, which is second 60.
  player().seekFraction(1.5);
  expect(player().currentTime).toBe(60);
  player().seekSeconds(7);
  expect(player().currentTime).toBe(7);
});

test("only a refusal that nobody caused is an error, and a file that failed is loaded anew", async () => {
  player().loadTrack(track());
  audio.refusal = new DOMException("paused", "AbortError");
  player().toggle(0);
  // One turn of the microtask queue lets the store's `catch` run, so the missing error is a
  // decision and not just a delay.
  await Promise.resolve();
  expect(player().error).toBeNull();
  audio.refusal = new DOMException("no", "NotSupportedError");
  player().toggle(0);
  await expect.poll(() => player().error).toBe("play-failed");
  player()._onPlay(true);
  // Forgets the loaded address, so the next `toggle` sets the source a second time instead of
  // calling `play()` on the failed file.
  player()._onError("audio-error");
  expect(player().isPlaying).toBe(false);
  audio.refusal = undefined;
  player().toggle(0);
  expect([player().error, audio.sources.length, player().isPlaying]).toEqual([null, 2, true]);

  // So is the file of an element that has taken the last one's place.
  const next = new FakeAudio();
  player().attach(next as unknown as HTMLAudioElement);
  player().toggle(0);
  expect([next.sources.length, next.paused]).toEqual([1, false]);
});

// `handleEnded` steps by part and not by heading: `ch-1` follows `ch-0` although the next heading
// is at 200.
test("a chapter of several parts is heard with all of them", () => {
  player().loadTrack({ ...track({ baked: [0, 1, 2] }), headings: [0, 200] });
  player().toggle(0);
  player().handleEnded();
  expect([player().activeChapterId, audio.paused]).toEqual(["ch-1", false]);
});

// `next` and `prev` pass on whether the element is playing at that moment.
test("a chapter that is gone to in silence stays silent", () => {
  player().loadTrack(track());
  player().next();
  expect([player().activeChapterId, audio.paused]).toEqual(["ch-1", true]);
  player().prev();
  expect([player().activeChapterId, audio.paused]).toEqual(["ch-0", true]);
});

test("a voice that is held goes on by itself, unless it was stopped before or meanwhile", () => {
  player().loadTrack(track());
  // Nothing plays yet, so `hold` sets no flag and `release` has nothing to resume.
  player().hold();
  player().release();
  expect(audio.paused).toBe(true);

  player().toggle(0);
  player().hold();
  // The audio element tells of the pause later.
  player()._onPlay(false);
  expect([audio.paused, player().isHeld]).toEqual([true, true]);
  player().release();
  expect([audio.paused, player().isHeld]).toEqual([false, false]);

  player().hold();
  // Clears `isHeld`, so a pause by the user outlasts the `release` that follows.
  player().pause();
  player().release();
  expect(audio.paused).toBe(true);
});

// `goChapter` turns following on again only if `hasStrayed` is set. `setFollow` clears that flag,
// which is why an explicit choice survives the jump to `ch-0`.
test("whoever has turned away from the voice is led by it again once they let it begin elsewhere", () => {
  player().loadTrack(track());
  player().stray();
  expect(player()).toMatchObject({ follow: false, hasStrayed: true });
  player().goChapter("ch-1", true);
  expect(player()).toMatchObject({ follow: true, hasStrayed: false });
  // Somebody who has turned following off isn't led by the voice.
  player().setFollow(false);
  player().goChapter("ch-0", true);
  expect(player().follow).toBe(false);
});
