import type { NoteColor } from "#core/data/backend/records/notes.ts";

/** The colours in the order in which the editor offers them. */
export const NOTE_COLOR_KEYS: readonly NoteColor[] = ["yellow", "green", "blue", "pink"];

export const DEFAULT_NOTE_COLOR: NoteColor = "yellow";

const NOTE_COLOR_TOKEN: Record<NoteColor, string> = {
  yellow: "--accent-note-yellow",
  green: "--accent-note-green",
  blue: "--accent-note-blue",
  pink: "--accent-note-pink",
};

/** A note's colour as a CSS value. Colours that this version doesn't know get the default. */
export function noteColorVar(color: string): string {
  const token = Object.hasOwn(NOTE_COLOR_TOKEN, color) ? NOTE_COLOR_TOKEN[color as NoteColor] : undefined;
  return `var(${token ?? NOTE_COLOR_TOKEN[DEFAULT_NOTE_COLOR]})`;
}

export const PRESET_COLORS = NOTE_COLOR_KEYS.map((key) => ({ key, color: noteColorVar(key) }));
