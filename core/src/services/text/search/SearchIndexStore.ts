import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { SqliteHost } from "#core/data/sqlite/SqliteHost.ts";
import { PAGINATION_VERSION } from "../pages/pages.ts";
import type { IndexPart } from "./indexParts.ts";
import type { StoredIndex } from "./searchIndexMessages.ts";
import { INDEXING_VERSION } from "./tokenizeForSearch.ts";

/** An index names sentences by their numbers, which other rules for sentences change. */
const SEARCH_INDEX_VERSION = PAGINATION_VERSION * 100 + INDEXING_VERSION;
/** Between the number of a part, whose digits sort as text, and the name of its section. */
const NUMBER_END = "/";
/** Of a row that follows the last part, after the numbers that other keys begin with. An index without it isn't whole. */
const END_KEY = "end";

/** Keeps the search indexes of texts, as long as their sentences are kept. */
export class SearchIndexStore {
  readonly #loadHost: () => Promise<SqliteHost>;

  constructor(loadHost: () => Promise<SqliteHost>) {
    this.#loadHost = loadHost;
  }

  async has(textVersion: string): Promise<boolean> {
    const host = await this.#loadHost();
    const rows = await host.queryAll(
      "SELECT 1 FROM search_index_blobs WHERE content_hash = ? AND version = ? AND section_key = ?",
      [textVersion, SEARCH_INDEX_VERSION, END_KEY],
    );
    return rows.length > 0;
  }

  /** Fails when no whole index is stored. */
  async read(textVersion: string): Promise<StoredIndex> {
    const host = await this.#loadHost();
    const key = [textVersion, SEARCH_INDEX_VERSION];
    const rows = await host.queryAll<{ name: string; sentenceCount: number }>(
      `SELECT section_key AS name, sentence_count AS sentenceCount FROM search_index_blobs
       WHERE content_hash = ? AND version = ? ORDER BY section_key`,
      key,
    );
    const end = rows.pop();
    if (end?.name !== END_KEY) throw new Error("[searchIndexStore] no whole index");
    clientLogger.info("[searchIndexStore] read hit", {
      textVersion,
      version: SEARCH_INDEX_VERSION,
      sections: rows.length,
    });
    // Each by itself, so that the page has time for other things between them.
    const parts = await Promise.all(
      rows.map(async ({ name }): Promise<IndexPart> => {
        const [row] = await host.queryAll<{ data: Uint8Array<ArrayBuffer> }>(
          "SELECT CAST(section_data AS BLOB) AS data FROM search_index_blobs WHERE content_hash = ? AND version = ? AND section_key = ?",
          [...key, name],
        );
        return { section: name.slice(name.indexOf(NUMBER_END) + 1), data: row?.data ?? new Uint8Array() };
      }),
    );
    return { parts, sentenceCount: end.sentenceCount };
  }

  /** Part by part as well, so that nobody else is kept waiting for a transaction. */
  async write(textVersion: string, language: string, { parts, sentenceCount }: StoredIndex): Promise<void> {
    const host = await this.#loadHost();
    const createdAt = Date.now();
    let count = 0;
    const insert = async (key: string, data: Uint8Array) => {
      // The text may have been removed or corrected while it was indexed, and the parts before this one with it.
      await host.run(
        `INSERT INTO search_index_blobs (content_hash, version, section_key, section_data, language,
           sentence_count, created_at)
         SELECT ?, ?, ?, CAST(? AS TEXT), ?, ?, ? WHERE EXISTS (SELECT 1 FROM sentence_meta WHERE content_hash = ?)
           AND (SELECT COUNT(*) FROM search_index_blobs WHERE content_hash = ?) = ?`,
        [
          textVersion,
          SEARCH_INDEX_VERSION,
          key,
          data,
          language,
          sentenceCount,
          createdAt,
          textVersion,
          textVersion,
          count,
        ],
      );
      count += 1;
    };
    clientLogger.info("[searchIndexStore] write start", { textVersion, version: SEARCH_INDEX_VERSION });
    await this.remove(textVersion);
    for (const { section, data } of parts) {
      await insert(String(count).padStart(6, "0") + NUMBER_END + section, data);
    }
    const sections = count;
    await insert(END_KEY, new Uint8Array());
    clientLogger.info("[searchIndexStore] write", {
      textVersion,
      version: SEARCH_INDEX_VERSION,
      sections,
      sentenceCount,
    });
  }

  async remove(textVersion: string): Promise<void> {
    const host = await this.#loadHost();
    await host.run("DELETE FROM search_index_blobs WHERE content_hash = ?", [textVersion]);
  }
}
