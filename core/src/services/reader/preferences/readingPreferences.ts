import { fieldsOf } from "#core/base/json/fieldsOf.ts";
import type {
  BookOverrides,
  InkPreferences,
  PageTurnEffect,
  PageTurnPreferences,
  ReadingPreferences as PreferencesRecord,
  RecallKind,
} from "#core/data/backend/records/preferences.ts";
import { defaultReaderFontSize, FONT_SIZE_MAX, FONT_SIZE_MIN } from "./fontSizes.ts";

export const PAGE_TURN_EFFECTS: readonly PageTurnEffect[] = ["none", "slide", "fade", "flip"];
export const RECALL_KINDS: readonly RecallKind[] = ["circle", "underline", "highlight", "vocab"];
export const INK_PALETTE_MAX = 10;

const DEFAULT_PAGE_TURN: PageTurnPreferences = { l: "none", m: "slide", s: "slide" };
const DEFAULT_INK: InkPreferences = {
  tool: "pen",
  pen: "#c0392b",
  highlighter: "#e8c547",
  palette: ["#302c28", "#c0392b", "#002fa7", "#e8c547"],
};
const DEFAULT_RECALL_KINDS: RecallKind[] = ["circle", "highlight", "vocab"];

const LANGUAGE_ID_MAX_CHARS = 16;
const TEXTURE_ID_RE = /^[a-z0-9-]{1,32}$/i;
const HEX_COLOR_RE = /^#(?:[0-9a-f]{3}|[0-9a-f]{6})$/i;
const INK_COLOR_RE = /^#[0-9a-f]{6}$/;

/** The colours that are suggested, one after the other, when the reader adds one to the palette. */
const INK_SUGGESTIONS = [
  "#6f7a54",
  "#7f8f99",
  "#a8785f",
  "#b09150",
  "#5c3225",
  "#2f5d62",
  "#7a4e7e",
  "#4a453f",
  "#8a8078",
  "#14263d",
] as const;

/** What a book replaces of the preferences for all books. The rest, which `compose` names, is merged. */
const REPLACED_BY_BOOK: Readonly<Record<Exclude<keyof BookOverrides, "fontPerLanguage" | "pageTurn">, true>> = {
  fontSize: true,
  readerTexture: true,
  readerBgColorLight: true,
  readerBgColorDark: true,
  recallKinds: true,
};

export type ReadingPreferences = PreferencesRecord;

/** How books are shown: the reader's choices for all books, over which a book may lay its own. */
export const ReadingPreferences = {
  DEFAULT: fromRaw(undefined),
  fromRaw,
  compose,
};

/** Makes a safe record of anything: each field that is missing or wrong gets its default. */
function fromRaw(raw: unknown): ReadingPreferences {
  const input = fieldsOf(raw);
  const fontSize = Number(input.fontSize);
  const matching = (value: unknown, pattern: RegExp) =>
    typeof value === "string" && pattern.test(value) ? value : null;
  return {
    fontSize: fontSize >= FONT_SIZE_MIN && fontSize <= FONT_SIZE_MAX ? fontSize : defaultReaderFontSize(false),
    fontSizeIsDefault:
      typeof input.fontSizeIsDefault === "boolean" ? input.fontSizeIsDefault : input.fontSize === undefined,
    fontPerLanguage: Object.fromEntries(
      Object.entries(fieldsOf(input.fontPerLanguage)).filter(
        (entry): entry is [string, string] => entry[0].length <= LANGUAGE_ID_MAX_CHARS && typeof entry[1] === "string",
      ),
    ),
    readerTexture: matching(input.readerTexture, TEXTURE_ID_RE),
    readerBgColorLight: matching(input.readerBgColorLight, HEX_COLOR_RE),
    readerBgColorDark: matching(input.readerBgColorDark, HEX_COLOR_RE),
    pageTurn: composePageTurn(DEFAULT_PAGE_TURN, input.pageTurn),
    ink: sanitizeInk(input.ink),
    recallKinds: sanitizeRecallKinds(input.recallKinds) ?? DEFAULT_RECALL_KINDS,
  };
}

function compose(global: ReadingPreferences, book: BookOverrides): ReadingPreferences {
  return {
    ...global,
    ...Object.fromEntries(Object.entries(book).filter(([field]) => Object.hasOwn(REPLACED_BY_BOOK, field))),
    // Fonts are merged by language: where a book has no font of its own, it is set in the one chosen for all books.
    fontPerLanguage: { ...global.fontPerLanguage, ...book.fontPerLanguage },
    fontSizeIsDefault: global.fontSizeIsDefault && !Object.hasOwn(book, "fontSize"),
    pageTurn: composePageTurn(global.pageTurn, book.pageTurn),
  };
}

function composePageTurn(base: PageTurnPreferences, overrides: unknown): PageTurnPreferences {
  const input = fieldsOf(overrides);
  const effectOf = (sizeClass: keyof PageTurnPreferences) =>
    PAGE_TURN_EFFECTS.find((effect) => effect === input[sizeClass]) ?? base[sizeClass];
  return { l: effectOf("l"), m: effectOf("m"), s: effectOf("s") };
}

function sanitizeInk(raw: unknown): InkPreferences {
  const input = fieldsOf(raw);
  const inkColor = (value: unknown) => {
    const color = typeof value === "string" ? value.toLowerCase() : "";
    return INK_COLOR_RE.test(color) ? color : null;
  };
  const colors = Array.isArray(input.palette) ? input.palette.map(inkColor).filter((color) => color !== null) : [];
  return {
    tool: input.tool === "highlighter" ? "highlighter" : "pen",
    pen: inkColor(input.pen) ?? DEFAULT_INK.pen,
    highlighter: inkColor(input.highlighter) ?? DEFAULT_INK.highlighter,
    palette: colors.length > 0 ? colors.slice(0, INK_PALETTE_MAX) : DEFAULT_INK.palette,
  };
}

/** The known recall kinds of a list; null for anything else. */
export function sanitizeRecallKinds(raw: unknown): RecallKind[] | null {
  return Array.isArray(raw) ? RECALL_KINDS.filter((kind) => raw.includes(kind)) : null;
}

export function toggledRecallKinds(kinds: readonly RecallKind[], toggled: RecallKind): RecallKind[] {
  return RECALL_KINDS.filter((kind) => kinds.includes(kind) !== (kind === toggled));
}

export function suggestedInkColor(palette: readonly string[]): string {
  return INK_SUGGESTIONS.find((color) => !palette.includes(color)) ?? INK_SUGGESTIONS[0];
}
