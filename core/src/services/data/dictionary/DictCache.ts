import type { DictionaryEntry } from "../backend/records/vocabulary.ts";

export interface CachedWord<Entry = DictionaryEntry> {
  word: string;
  language: string;
  /** The language in which the meaning is given. */
  targetLanguage: string;
  entry: Entry;
}

/** The answers of word lookups, kept on this computer. They belong to no account. */
export interface DictCache {
  get<Entry = DictionaryEntry>(word: string, language: string, targetLanguage: string): Promise<Entry | null>;
  set<Entry = DictionaryEntry>(word: string, language: string, targetLanguage: string, entry: Entry): Promise<void>;
  /** Many words at once, for a whole vocabulary. Those that have an answer keep it. */
  addMissing<Entry = DictionaryEntry>(words: CachedWord<Entry>[]): Promise<void>;
  clear(): Promise<void>;
}
