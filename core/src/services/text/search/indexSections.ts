import { Index } from "flexsearch";
import { searchTokenizer } from "./tokenizeForSearch.ts";

/** "forward" finds words by their beginnings, "tolerant" also misspelt ones. */
export const INDEX_NAMES = ["forward", "tolerant"] as const;
export type IndexName = (typeof INDEX_NAMES)[number];

/** A piece of an index. The pieces of a section follow one another. */
export interface SectionPart {
  section: string;
  /** In UTF-8: the page hands bytes on as they are, while a text would be written out anew at each step of its way. */
  data: Uint8Array<ArrayBuffer>;
}

/** To be cut into words. */
const SENTENCES_AT_ONCE = 200;
/** The library takes some hundred bytes for each until its index is written down. */
const WORDS_AT_ONCE = 100_000;
/** The page takes a message, or a row of the database, in one go. */
const PART_BYTES = 250_000;
/** In no word. */
const SEPARATOR = "\n";

export function newIndex(tokenize: IndexName, encode: (text: string) => string[]): Index {
  return new Index({ tokenize, resolution: 9, encode });
}

/**
 * Indexes sentences by their places in the list. All words with the same initial are indexed together: no entry is in two
 * sections, and there is never more than a part of an index in memory.
 */
export function* indexSections(
  language: string,
  sentences: readonly { displayText: string }[],
): Generator<SectionPart, undefined> {
  const words = wordsOf(language, sentences);
  for (const [number, initials] of groupInitials(words).entries()) {
    // The other words leave gaps, since a word's place in its sentence counts.
    const portion = words.map((all) => all.map((word) => (initials.has(word.charAt(0)) ? word : "")).join(SEPARATOR));
    for (const name of INDEX_NAMES) {
      const index = newIndex(name, (text) => text.split(SEPARATOR));
      for (const [at, text] of portion.entries()) index.add(at, text);
      yield* partsOf(index, `${name}:${number}:`);
    }
  }
}

function wordsOf(language: string, sentences: readonly { displayText: string }[]): string[][] {
  const tokenize = searchTokenizer(language);
  const words: string[][] = [];
  for (let start = 0; start < sentences.length; start += SENTENCES_AT_ONCE) {
    const portion = sentences.slice(start, start + SENTENCES_AT_ONCE);
    words.push(...tokenize(portion.map(({ displayText }) => displayText)));
  }
  return words;
}

function groupInitials(words: readonly string[][]): Set<string>[] {
  const counts = new Map<string, number>();
  for (const all of words) {
    for (const word of all) counts.set(word.charAt(0), (counts.get(word.charAt(0)) ?? 0) + 1);
  }
  const groups: Set<string>[] = [];
  let room = 0;
  for (const [initial, count] of counts) {
    if (room <= 0) {
      groups.push(new Set());
      room = WORDS_AT_ONCE;
    }
    groups.at(-1)?.add(initial);
    room -= count;
  }
  return groups;
}

function* partsOf(index: Index, prefix: string): Generator<SectionPart> {
  const sections: SectionPart[] = [];
  const encoder = new TextEncoder();
  index.export((key, data) => {
    // The list of all sentences only serves to change them.
    if (!key.endsWith("reg")) sections.push({ section: prefix + key, data: encoder.encode(data) });
  });
  for (const { section, data } of sections) {
    for (let start = 0; start < data.length; start += PART_BYTES) {
      yield { section, data: data.slice(start, start + PART_BYTES) };
    }
  }
}

/** Adds a whole section to the index it was made of. Throws when it is damaged. */
export function importSection(indexes: Record<IndexName, Index>, section: string, text: string): void {
  const [name, , key] = section.split(":") as [IndexName, string, string];
  indexes[name].import(key, text);
}
