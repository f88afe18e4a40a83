import { create } from "zustand";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { onPersonLeaves } from "#core/session/onPersonLeaves.ts";
import { type ChapterStart, chapterIndexAtRawOffset } from "../cues/chapterStarts.ts";
import { cueAtOrBeforeRawOffset, cueIndexAt, parseVttCues } from "../cues/vttCues.ts";
import type { AudiobookKey, ChapterRow } from "../rows/audiobookRows.ts";
import { audiobookMediaUrl } from "./audiobookMediaUrl.ts";

/** An audiobook, as far as it is made. */
export interface AudiobookTrack extends AudiobookKey {
  title: string;
  /** The chapters that can be played. */
  rows: readonly ChapterRow[];
  /** The parts of the book that have a sound file, or will have one. */
  chapters: readonly ChapterStart[];
  /** Where the chapters of the book's contents begin, each of which may have many parts. */
  headings?: readonly number[];
}

export type PlaybackError = "audio-error" | "play-failed";

interface PlaybackState {
  el: HTMLAudioElement | null;
  track: AudiobookTrack | null;
  /** The chapter that plays, or would next. */
  activeChapterId: string | null;
  isPlaying: boolean;
  /** The voice is silent for a moment and will go on by itself. */
  isHeld: boolean;
  /** Seconds into the chapter's file. */
  currentTime: number;
  /** How long the loaded file is; 0 while that is unknown. */
  durationSec: number;
  error: PlaybackError | null;
  /** Whether pages are turned with the voice. */
  follow: boolean;
  /** The reader has turned away from the voice: that is why it isn't followed. */
  hasStrayed: boolean;

  setFollow(on: boolean): void;
  /** From now on the reader leads, until they let the voice begin at another place. */
  stray(): void;
  attach(el: HTMLAudioElement | null): void;
  /** Another version of the same book's track goes on at the place that is being spoken. */
  loadTrack(track: AudiobookTrack): void;
  /** Lets the track go with its file, which some systems don't delete while it is open. */
  unload(): void;
  /** A chapter without a file becomes the active one, and there is silence until it can be heard. */
  goChapter(chapterId: string, play: boolean, fromTime?: number): void;
  /** Goes on where the chapter was stopped; one that is not loaded begins at `fromTime`. */
  toggle(fromTime: number): void;
  /** Begins at `fromTime`, wherever the chapter was stopped. */
  playFromPage(fromTime: number): void;
  pause(): void;
  /** Silences a voice that speaks until it is released. */
  hold(): void;
  release(): void;
  prev(): void;
  next(): void;
  seekFraction(fraction: number): void;
  seekSeconds(seconds: number): void;
  setSpeed(rate: number): void;
  handleEnded(): void;
  /** This function and those below are called by the events of the audio element. */
  _onPlay(playing: boolean): void;
  _onTime(time: number, duration: number): void;
  _onError(code: PlaybackError): void;
}

/** The address that the element was given last: its own attribute may show it in another form. */
let loadedUrl: string | undefined;

/** The program's one player. It outlives the reader's screen. */
export const useAudiobookPlaybackStore = create<PlaybackState>((set, get) => {
  const rowOf = (chapterId: string | null) => get().track?.rows.find((row) => row.chapter_id === chapterId);

  const startPlayback = async (el: HTMLAudioElement) => {
    try {
      await el.play();
    } catch (error) {
      // An "AbortError" only tells that a pause or another chapter came in between.
      if (!(error instanceof DOMException && error.name === "AbortError")) {
        set({ error: "play-failed", isPlaying: false, isHeld: false });
      }
    }
  };

  const seek = (el: HTMLAudioElement, seconds: number) => {
    el.currentTime = seconds;
    // The element itself tells of the new time later, but the shown place has to follow at once.
    el.dispatchEvent(new Event("timeupdate"));
  };

  const neighbour = (step: 1 | -1) => {
    const { track, activeChapterId } = get();
    if (!track) return undefined;
    const index = track.chapters.findIndex(({ chapterId }) => chapterId === activeChapterId);
    return track.chapters[index + step]?.chapterId;
  };

  /** The part that begins the next chapter, or this one and then the previous. Each part counts where no more chapters come. */
  const neighbourChapter = (step: 1 | -1) => {
    const { track, activeChapterId } = get();
    if (!track) return undefined;
    const { chapters, headings = [] } = track;
    const beginnings = new Set(headings.map((rawStart) => chapters[chapterIndexAtRawOffset(chapters, rawStart)]));
    const active = chapters.findIndex(({ chapterId }) => chapterId === activeChapterId);
    const others = step === 1 ? chapters.slice(active + 1) : chapters.slice(0, active).reverse();
    return others.find((part) => beginnings.has(part))?.chapterId ?? neighbour(step);
  };

  const load = (chapterId: string, play: boolean, fromTime = 0) => {
    const { el, track, activeChapterId } = get();
    clientLogger.info("[playback] goChapter", { from: activeChapterId, to: chapterId, play, fromTime });
    set({ activeChapterId: chapterId, error: null });
    const row = rowOf(chapterId);
    // The old file would speak on under the words of another chapter, and nothing could stop it.
    if (!row) get().pause();
    if (!el || !track || !row) return;
    const url = audiobookMediaUrl(track, row.file);
    if (url !== loadedUrl) {
      loadedUrl = url;
      el.src = url;
    }
    el.currentTime = fromTime;
    // The last chapter's time would name a word far into this one.
    set({ currentTime: fromTime });
    if (play) void startPlayback(el);
  };

  const goNeighbour = (step: 1 | -1) => {
    const { el, goChapter } = get();
    const chapterId = neighbourChapter(step);
    if (chapterId !== undefined) goChapter(chapterId, el !== null && !el.paused);
  };

  return {
    el: null,
    track: null,
    activeChapterId: null,
    isPlaying: false,
    isHeld: false,
    currentTime: 0,
    durationSec: 0,
    error: null,
    follow: true,
    hasStrayed: false,

    setFollow: (follow) => set({ follow, hasStrayed: false }),
    stray: () => set({ follow: false, hasStrayed: true }),

    attach(el) {
      loadedUrl = undefined;
      set({ el });
    },

    loadTrack(track) {
      const { track: before, el, pause } = get();
      if (before?.bookId !== track.bookId) {
        pause();
        set({ track, activeChapterId: track.chapters[0]?.chapterId ?? null, currentTime: 0, durationSec: 0 });
        return;
      }
      const spokenAt = isSameAudio(before, track) ? undefined : spokenRawOffset(get());
      set({ track });
      if (spokenAt === undefined) return;
      const chapterId = track.chapters[chapterIndexAtRawOffset(track.chapters, spokenAt)]?.chapterId ?? null;
      const isPlaying = el !== null && !el.paused;
      const row = rowOf(chapterId);
      if (chapterId !== null) load(chapterId, isPlaying && row !== undefined, row && timeOf(row, spokenAt));
    },

    unload() {
      const { el } = get();
      el?.pause();
      el?.removeAttribute("src");
      el?.load();
      loadedUrl = undefined;
      set({ track: null, activeChapterId: null, isHeld: false, currentTime: 0, durationSec: 0, error: null });
    },

    goChapter(chapterId, play, fromTime) {
      if (get().hasStrayed) get().setFollow(true);
      load(chapterId, play, fromTime);
    },

    toggle(fromTime) {
      const { el, track, activeChapterId, goChapter } = get();
      if (!el || activeChapterId === null) return;
      const row = rowOf(activeChapterId);
      if (!el.paused) el.pause();
      else if (!track || !row) return;
      else if (audiobookMediaUrl(track, row.file) === loadedUrl) void startPlayback(el);
      else goChapter(activeChapterId, true, fromTime);
    },

    playFromPage(fromTime) {
      const { el, activeChapterId, goChapter } = get();
      if (!el || activeChapterId === null) return;
      if (el.paused) goChapter(activeChapterId, true, fromTime);
      else el.pause();
    },

    pause() {
      get().el?.pause();
      set({ isHeld: false });
    },
    hold() {
      const { el, isPlaying } = get();
      if (!isPlaying) return;
      el?.pause();
      set({ isHeld: true });
    },
    release() {
      const { el, isHeld } = get();
      // `isHeld` stays set until the voice is heard again.
      if (el && isHeld) void startPlayback(el);
    },
    prev: () => goNeighbour(-1),
    next: () => goNeighbour(1),

    seekFraction(fraction) {
      const { el, durationSec } = get();
      if (el && durationSec > 0) seek(el, Math.min(Math.max(fraction, 0), 1) * durationSec);
    },
    seekSeconds(seconds) {
      const { el } = get();
      if (el) seek(el, seconds);
    },
    setSpeed(rate) {
      const { el } = get();
      // The next chapter's file begins with the default rate.
      if (el) Object.assign(el, { defaultPlaybackRate: rate, playbackRate: rate });
    },

    handleEnded() {
      const chapterId = neighbour(1);
      const isBaked = rowOf(chapterId ?? null) !== undefined;
      if (!isBaked) set({ isPlaying: false, ...(chapterId !== undefined && { currentTime: 0 }) });
      // A chapter that is still being made becomes the active one and waits: to play on would repeat the last one.
      if (chapterId !== undefined) load(chapterId, isBaked);
    },

    _onPlay: (isPlaying) => set(isPlaying ? { isPlaying, isHeld: false } : { isPlaying }),
    _onTime: (currentTime, durationSec) => set({ currentTime, durationSec }),
    _onError(error) {
      // An element that has failed plays no more until it is given an address again.
      loadedUrl = undefined;
      set({ error, isPlaying: false, isHeld: false });
    },
  };
});

function isSameAudio(one: AudiobookTrack, other: AudiobookTrack): boolean {
  return one.voiceId === other.voiceId && one.contentHash === other.contentHash;
}

/** The place in the book that is being spoken, or was last; undefined before anything was. */
function spokenRawOffset({ track, activeChapterId, currentTime }: PlaybackState): number | undefined {
  const row = track?.rows.find((row) => row.chapter_id === activeChapterId);
  if (!row || loadedUrl === undefined) return undefined;
  const cues = parseVttCues(row.vtt);
  return cues[cueIndexAt(cues, currentTime)]?.rawStart ?? row.raw_start;
}

function timeOf(row: ChapterRow, rawOffset: number): number {
  return cueAtOrBeforeRawOffset(parseVttCues(row.vtt), rawOffset)?.start ?? 0;
}

onPersonLeaves({ forget: () => useAudiobookPlaybackStore.getState().unload() });
