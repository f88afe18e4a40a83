import { lazyProxy } from "#core/base/registry/lazyProxy.ts";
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

let registered: DictCache | undefined;

/** See `setStorageProviders`. */
export function setDictCache(cache: DictCache | undefined): void {
  registered = cache;
}

const dictCache = lazyProxy(() => {
  if (!registered) throw new Error("core: dictCache not registered — call setStorageProviders at boot");
  return registered;
});

export const getDictCache = () => dictCache;
