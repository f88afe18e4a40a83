import { firstIndexWhere } from "#core/text/sentences/sentences.ts";

/** When a word of a chapter is spoken. */
export interface AudioCue {
  text: string;
  /** Seconds from the start of the chapter's file. */
  start: number;
  end: number;
  /** Where the word stands in the book's text; -1 when the cue doesn't say. */
  rawStart: number;
}

export function parseVttCues(vtt: string): AudioCue[] {
  return vtt.split(/\n\s*\n/).flatMap((block) => {
    const lines = block.split("\n").filter((line) => line.trim() !== "");
    const timeLine = lines.findIndex((line) => line.includes("-->"));
    const text = lines
      .slice(timeLine + 1)
      .join(" ")
      .trim();
    if (timeLine < 0 || text === "") return [];
    const [start = "", end = ""] = lines[timeLine]?.split("-->") ?? [];
    const id = lines.slice(0, timeLine).find((line) => /^\s*r\d+\s*$/.test(line));
    const rawStart = id === undefined ? -1 : Number(id.trim().slice(1));
    return { text, start: parseVttTimestamp(start), end: parseVttTimestamp(end), rawStart };
  });
}

/** The time in seconds; 0 for a text that holds none. */
export function parseVttTimestamp(text: string): number {
  const [, hours = "0", minutes = "0", seconds = "0", fraction = ""] = /(?:(\d+):)?(\d+):(\d+)\.(\d+)/.exec(text) ?? [];
  const ms = Number(fraction.padEnd(3, "0").slice(0, 3));
  return Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds) + ms / 1000;
}

/** The index of the last cue that has begun at this time, or -1. */
export function cueIndexAt(cues: readonly AudioCue[], seconds: number): number {
  return firstIndexWhere(cues.length, (index) => (cues[index] as AudioCue).start > seconds) - 1;
}

/** The last cue at or before a place in the book's text. */
export function cueAtOrBeforeRawOffset(cues: readonly AudioCue[], rawOffset: number): AudioCue | undefined {
  let found: AudioCue | undefined;
  for (const cue of cues) {
    if (cue.rawStart > rawOffset) break;
    if (cue.rawStart >= 0) found = cue;
  }
  return found;
}
