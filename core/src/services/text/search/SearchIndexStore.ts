import type { SqliteHost } from "#core/data/sqlite/SqliteHost.ts";
import type { SearchSections } from "./BookSearchEngine.ts";

/** Raise it with the way texts are tokenized and indexed. */
const SEARCH_INDEX_VERSION = 1;
/** The index of a long book has sections of many megabytes, which the page would have to take in one go. */
const PART_CHARS = 1_000_000;
/** Between a section's key and the number of its part, whose digits sort as text. */
const PART_SEPARATOR = "/";

export interface SearchIndexBlob {
  sections: SearchSections;
  language: string;
  sentenceCount: number;
}

/** Keeps the search indexes of texts, as long as their sentences are kept. */
export class SearchIndexStore {
  readonly #loadHost: () => Promise<SqliteHost>;

  constructor(loadHost: () => Promise<SqliteHost>) {
    this.#loadHost = loadHost;
  }

  async read(textVersion: string): Promise<SearchSections | null> {
    const host = await this.#loadHost();
    const key = [textVersion, SEARCH_INDEX_VERSION];
    const parts = await host.queryAll<{ name: string }>(
      `SELECT section_key AS name FROM search_index_blobs WHERE content_hash = ? AND version = ? ORDER BY section_key`,
      key,
    );
    const sections: SearchSections = {};
    for (const { name } of parts) {
      const [row] = await host.queryAll<{ data: string }>(
        "SELECT section_data AS data FROM search_index_blobs WHERE content_hash = ? AND version = ? AND section_key = ?",
        [...key, name],
      );
      const section = name.slice(0, name.lastIndexOf(PART_SEPARATOR));
      sections[section] = (sections[section] ?? "") + (row?.data ?? "");
    }
    return parts.length > 0 ? sections : null;
  }

  async write(textVersion: string, { sections, language, sentenceCount }: SearchIndexBlob): Promise<void> {
    const host = await this.#loadHost();
    const createdAt = Date.now();
    await host.transaction(async (tx) => {
      await tx.run("DELETE FROM search_index_blobs WHERE content_hash = ?", [textVersion]);
      // The text may have been removed or corrected while it was indexed.
      const kept = await tx.queryAll("SELECT 1 FROM sentence_meta WHERE content_hash = ?", [textVersion]);
      if (kept.length === 0) return;
      for (const [section, data] of Object.entries(sections)) {
        for (let start = 0; start < data.length; start += PART_CHARS) {
          const part = String(start / PART_CHARS).padStart(4, "0");
          await tx.run(
            `INSERT INTO search_index_blobs (content_hash, version, section_key, section_data, language,
               sentence_count, created_at) VALUES (?, ?, ?, ?, ?, ?, ?)`,
            [
              textVersion,
              SEARCH_INDEX_VERSION,
              section + PART_SEPARATOR + part,
              data.slice(start, start + PART_CHARS),
              language,
              sentenceCount,
              createdAt,
            ],
          );
        }
      }
    });
  }
}
