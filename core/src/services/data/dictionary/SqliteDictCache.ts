import { fieldsOf } from "#core/base/json/fieldsOf.ts";
import type { DictionaryEntry } from "../backend/records/vocabulary.ts";
import { insertRows } from "../sqlite/insertRows.ts";
import { loadSqliteHost } from "../sqlite/loadSqliteHost.ts";
import type { SqliteHost } from "../sqlite/SqliteHost.ts";
import type { CachedWord, DictCache } from "./DictCache.ts";

export const DICT_CACHE_MAX_ROWS = 2000;

/** In German a capital makes another word: "Weg" isn't "weg". */
const CAPITAL_COUNTS = "de";

function dictCacheKey(word: string, language: string, targetLanguage: string): string {
  return `${language}:${language === CAPITAL_COUNTS ? word : word.toLowerCase()}:${targetLanguage}`;
}

/** Older versions kept "Weg" and "weg" in one place; the entry itself says which of them it is. */
function isOfWord(word: string, language: string, entry: unknown): boolean {
  const { word: spelled } = fieldsOf(entry);
  return language !== CAPITAL_COUNTS || spelled === undefined || spelled === word;
}

/** Holds a bounded number of entries; the one unused for longest goes first. */
export class SqliteDictCache implements DictCache {
  readonly #loadHost: () => Promise<SqliteHost>;

  constructor(loadHost: () => Promise<SqliteHost>) {
    this.#loadHost = loadHost;
  }

  async get<Entry = DictionaryEntry>(word: string, language: string, targetLanguage: string): Promise<Entry | null> {
    const host = await this.#loadHost();
    const own = dictCacheKey(word, language, targetLanguage);
    const older = dictCacheKey(word.toLowerCase(), language, targetLanguage);
    const rows = await host.queryAll<{ cache_key: string; data_json: string }>(
      "SELECT cache_key, data_json FROM dict_cache WHERE cache_key IN (?, ?) ORDER BY cache_key = ? DESC",
      [own, older, own],
    );
    for (const { cache_key: key, data_json: json } of rows) {
      const entry = JSON.parse(json);
      if (!isOfWord(word, language, entry)) continue;
      await host.run("UPDATE dict_cache SET accessed_at = ? WHERE cache_key = ?", [Date.now(), key]);
      return entry;
    }
    return null;
  }

  set<Entry = DictionaryEntry>(word: string, language: string, targetLanguage: string, entry: Entry): Promise<void> {
    return this.#write(
      [{ word, language, targetLanguage, entry }],
      "UPDATE SET data_json = excluded.data_json, accessed_at = excluded.accessed_at",
    );
  }

  addMissing<Entry = DictionaryEntry>(words: CachedWord<Entry>[]): Promise<void> {
    return this.#write(words, "NOTHING");
  }

  async #write<Entry>(words: CachedWord<Entry>[], onKnownWord: string): Promise<void> {
    if (words.length === 0) return;
    const now = Date.now();
    const rows = words.map(({ word, language, targetLanguage, entry }) => ({
      cache_key: dictCacheKey(word, language, targetLanguage),
      data_json: JSON.stringify(entry),
      accessed_at: now,
    }));
    const host = await this.#loadHost();
    await host.transaction(async (tx) => {
      await insertRows(tx, "INSERT INTO dict_cache", rows, `ON CONFLICT (cache_key) DO ${onKnownWord}`);
      await tx.run(
        `DELETE FROM dict_cache WHERE rowid IN
           (SELECT rowid FROM dict_cache ORDER BY accessed_at DESC, rowid DESC LIMIT -1 OFFSET ?)`,
        [DICT_CACHE_MAX_ROWS],
      );
    });
  }

  async clear(): Promise<void> {
    const host = await this.#loadHost();
    await host.run("DELETE FROM dict_cache");
  }
}

let cache: SqliteDictCache | undefined;

export function getSqliteDictCache(): SqliteDictCache {
  cache ??= new SqliteDictCache(loadSqliteHost);
  return cache;
}
