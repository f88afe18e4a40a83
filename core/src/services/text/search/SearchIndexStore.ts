import { insertRows } from "#core/data/sqlite/insertRows.ts";
import type { SqliteHost } from "#core/data/sqlite/SqliteHost.ts";
import type { WordIndex } from "./wordIndex.ts";

/** Raise it with the way texts are tokenized and indexed. */
const SEARCH_INDEX_VERSION = 2;

interface IndexedText {
  textVersion: string;
  language: string;
  sentenceCount: number;
}

/** Keeps the search indexes of texts, as long as their sentences are kept. */
export class SearchIndexStore {
  readonly #loadHost: () => Promise<SqliteHost>;

  constructor(loadHost: () => Promise<SqliteHost>) {
    this.#loadHost = loadHost;
  }

  async read(textVersion: string): Promise<WordIndex | null> {
    const host = await this.#loadHost();
    const rows = await host.queryAll<{ key: string; data: string | Uint8Array }>(
      "SELECT section_key AS key, section_data AS data FROM search_index_blobs WHERE content_hash = ? AND version = ?",
      [textVersion, SEARCH_INDEX_VERSION],
    );
    if (rows.length === 0) return null;
    const sections = new Map(rows.map(({ key, data }) => [key, data]));
    const numbers = (key: string) => new Uint32Array(new Uint8Array(sections.get(key) as Uint8Array).buffer);
    return { words: sections.get("words") as string, ends: numbers("ends"), places: numbers("places") };
  }

  async write({ textVersion, language, sentenceCount }: IndexedText, index: WordIndex): Promise<void> {
    const host = await this.#loadHost();
    const sections = {
      words: index.words,
      ends: new Uint8Array(index.ends.buffer),
      places: new Uint8Array(index.places.buffer),
    };
    const createdAt = Date.now();
    await host.transaction(async (tx) => {
      await tx.run("DELETE FROM search_index_blobs WHERE content_hash = ? OR version < ?", [
        textVersion,
        SEARCH_INDEX_VERSION,
      ]);
      // The text may have been removed or corrected while it was indexed.
      const kept = await tx.queryAll("SELECT 1 FROM sentence_meta WHERE content_hash = ?", [textVersion]);
      if (kept.length === 0) return;
      await insertRows(
        tx,
        `INSERT INTO search_index_blobs (content_hash, version, section_key, section_data, language, sentence_count,
           created_at)`,
        Object.entries(sections).map(([key, data]) => [
          textVersion,
          SEARCH_INDEX_VERSION,
          key,
          data,
          language,
          sentenceCount,
          createdAt,
        ]),
      );
    });
  }
}
