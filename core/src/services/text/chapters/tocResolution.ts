import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { TocEntry } from "#core/data/backend/records/books.ts";
import type { ManualTocEntry } from "#core/data/backend/records/notes.ts";
import { type PageIndex, pageByRawOffset, pageBySentenceIdx } from "../pages/pages.ts";
import { segmentSentences } from "../sentences/segmentSentences.ts";
import { firstIndexWhere } from "../sentences/sentences.ts";

/** An entry of the table of contents that the reader shows. Sentences are counted in the raw text. */
export interface ResolvedTocEntry {
  title: string;
  /** 0 for a volume, 1 for a chapter, more for what lies deeper. */
  level: number;
  sentenceIndex: number;
  rawStart?: number;
}

/** A row of the table-of-contents editor. */
export interface TocDraftEntry {
  key: string;
  /** The stored row's id; null for a chapter that came with the book or was detected in it. */
  persistedId: string | null;
  rawStart: number;
  title: string;
  level: number;
  auto: boolean;
  hidden: boolean;
}

export type ManualChapter = Pick<ManualTocEntry, "rawStart" | "title" | "level" | "hidden" | "kind">;

/** Both sources of a book's chapters: those stored with the book, and the user's own. */
export interface ChapterSources {
  stored: readonly TocEntry[];
  manual: readonly ManualChapter[];
}

/** The raw offset at which each sentence begins. */
export function sentenceStartOffsets(rawContent: string): Uint32Array<ArrayBuffer> {
  const sentences = segmentSentences(rawContent);
  const starts = new Uint32Array(sentences.length);
  let start = 0;
  for (const [index, sentence] of sentences.entries()) {
    starts[index] = start;
    start += sentence.length;
  }
  return starts;
}

/** The last sentence that starts at or before the offset; -1 only without any sentence. */
export function sentenceIndexAt(starts: Uint32Array, rawOffset: number): number {
  const after = firstIndexWhere(starts.length, (index) => (starts[index] ?? 0) > rawOffset);
  return starts.length === 0 ? -1 : Math.max(0, after - 1);
}

/** The user's changes to stored chapters carried out. These are known by their raw offset, or else by their title. */
export function withStoredChanges({ stored, manual }: ChapterSources): ChapterSources {
  const overrides = manual.filter(({ kind }) => kind === "auto_override");
  if (overrides.length === 0) return { stored, manual };
  const changes = new Map(overrides.flatMap((change) => [change.rawStart, change.title].map((key) => [key, change])));
  return {
    stored: stored.flatMap((entry) => {
      const change = changes.get(entry.charOffset ?? entry.title);
      if (!change) return [entry];
      return change.hidden ? [] : [{ ...entry, title: change.title, level: change.level }];
    }),
    manual: manual.filter(({ kind }) => kind === "manual"),
  };
}

const PREVIEW_CHARS = 40;
/** A book may have thousands; the first ones tell how they were found. */
const LOGGED_ENTRIES = 30;

/**
 * Ties a stored table of contents to sentences. An entry without an offset goes to the first sentence that contains
 * its title, or else is spread over the book by its place in the list.
 */
export function tocService(
  rawContent: string,
  entries: readonly TocEntry[] | null | undefined,
  starts: Uint32Array = sentenceStartOffsets(rawContent),
): ResolvedTocEntry[] {
  if (!entries?.length) return [];
  let lowerCased: string[] | undefined;
  const indexOfTitle = (title: string) => {
    lowerCased ??= Array.from(starts, (start, index) => rawContent.slice(start, starts[index + 1]).toLowerCase());
    return lowerCased.findIndex((sentence) => sentence.includes(title.trim().toLowerCase()));
  };
  const resolved = entries.map(({ title, level, charOffset }, position) => {
    let sentenceIndex = charOffset === undefined ? indexOfTitle(title) : sentenceIndexAt(starts, charOffset);
    const matchedVia = charOffset !== undefined ? "offset" : sentenceIndex < 0 ? "position" : "title";
    if (sentenceIndex < 0) sentenceIndex = Math.floor((position / entries.length) * starts.length);
    if (position < LOGGED_ENTRIES) {
      const start = starts[sentenceIndex] ?? 0;
      const sentencePreview = rawContent.slice(start, starts[sentenceIndex + 1]).slice(0, PREVIEW_CHARS);
      const place = { charOffset, sentenceIndex, sentencePreview, matchedVia };
      clientLogger.info("[tocService] entry resolved", { index: position, title, level, ...place });
    }
    return { title, level, sentenceIndex, ...(charOffset === undefined ? {} : { rawStart: charOffset }) };
  });
  clientLogger.info("[tocService] mapped", { input: entries.length, output: resolved.length });
  return resolved;
}

export function resolveManualToc(starts: Uint32Array, entries: readonly ManualChapter[]): ResolvedTocEntry[] {
  return entries.map(({ title, level, rawStart }) => ({
    title,
    level,
    sentenceIndex: sentenceIndexAt(starts, rawStart),
    rawStart,
  }));
}

/** All entries in text order. Where two begin with the same sentence, the stored one stays and the manual one isn't shown. */
export function mergeTocEntries(
  stored: readonly ResolvedTocEntry[],
  manual: readonly ResolvedTocEntry[],
): ResolvedTocEntry[] {
  const taken = new Set(stored.map((entry) => entry.sentenceIndex));
  return [...stored, ...manual.filter((entry) => !taken.has(entry.sentenceIndex))].sort(
    (a, b) => a.sentenceIndex - b.sentenceIndex,
  );
}

export function sameTocEntries(a: readonly ResolvedTocEntry[], b: readonly ResolvedTocEntry[]): boolean {
  return (
    a.length === b.length &&
    a.every((entry, at) => {
      const other = b[at];
      return entry.sentenceIndex === other?.sentenceIndex && entry.title === other.title && entry.level === other.level;
    })
  );
}

/** The table of contents as the reader shows it. */
export function resolveToc(rawContent: string, starts: Uint32Array, sources: ChapterSources): ResolvedTocEntry[] {
  const { stored, manual } = withStoredChanges(sources);
  return mergeTocEntries(tocService(rawContent, stored, starts), resolveManualToc(starts, manual));
}

/** What the editor starts from: the user's rows, and every shown chapter that isn't one of them. */
export function buildTocEditorRows(
  starts: Uint32Array,
  toc: readonly ResolvedTocEntry[],
  manual: readonly ManualTocEntry[],
): TocDraftEntry[] {
  const ownKeys = new Set(manual.flatMap(({ rawStart, title }) => [rawStart, title]));
  const ownRows = manual.map(({ id, rawStart, title, level, kind, hidden }) => ({
    key: id,
    persistedId: id,
    rawStart,
    title,
    level,
    auto: kind === "auto_override",
    hidden,
  }));
  const bookRows = toc.flatMap((entry, position) => {
    const { title, level, sentenceIndex } = entry;
    if (ownKeys.has(entry.rawStart ?? title)) return [];
    const rawStart = entry.rawStart ?? starts[sentenceIndex] ?? 0;
    return [{ key: `auto_${position}`, persistedId: null, rawStart, title, level, auto: true, hidden: false }];
  });
  return [...ownRows, ...bookRows].sort((a, b) => a.rawStart - b.rawStart);
}

/** A chapter's place in the text tells more surely than the sentence, whose number changes as paragraphs are corrected. */
export function pageOfTocEntry({ rawStart, sentenceIndex }: ResolvedTocEntry, pageIndex: PageIndex): number {
  return rawStart === undefined ? pageBySentenceIdx(pageIndex, sentenceIndex) : pageByRawOffset(pageIndex, rawStart);
}

/** The entry that a page belongs to, or -1 before the first. */
export function lastTocIndexAtPage(toc: readonly ResolvedTocEntry[], pageIndex: PageIndex, pageNumber: number): number {
  return toc.findLastIndex((entry) => pageOfTocEntry(entry, pageIndex) <= pageNumber);
}
