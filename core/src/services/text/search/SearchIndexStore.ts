import type { SqliteHost } from "#core/data/sqlite/SqliteHost.ts";
import type { SectionPart } from "./searchIndexMessages.ts";

/** Raise it with the way texts are tokenized and indexed. */
const SEARCH_INDEX_VERSION = 1;
/** Between a section's name and the number of its part, whose digits sort as text. */
const PART_SEPARATOR = "/";

export interface SearchIndexBlob {
  /** Null after the last. */
  nextPart(): Promise<SectionPart | null>;
  language: string;
  sentenceCount: number;
}

/** Keeps the search indexes of texts, as long as their sentences are kept. */
export class SearchIndexStore {
  readonly #loadHost: () => Promise<SqliteHost>;

  constructor(loadHost: () => Promise<SqliteHost>) {
    this.#loadHost = loadHost;
  }

  async has(textVersion: string): Promise<boolean> {
    const host = await this.#loadHost();
    const rows = await host.queryAll(
      "SELECT 1 FROM search_index_blobs WHERE content_hash = ? AND version = ? LIMIT 1",
      [textVersion, SEARCH_INDEX_VERSION],
    );
    return rows.length > 0;
  }

  async read(textVersion: string): Promise<SectionPart[] | null> {
    const host = await this.#loadHost();
    const key = [textVersion, SEARCH_INDEX_VERSION];
    const rows = await host.queryAll<{ name: string }>(
      "SELECT section_key AS name FROM search_index_blobs WHERE content_hash = ? AND version = ? ORDER BY section_key",
      key,
    );
    const parts: SectionPart[] = [];
    // One by one, so that the page has time for other things.
    for (const { name } of rows) {
      const [row] = await host.queryAll<{ data: string }>(
        "SELECT section_data AS data FROM search_index_blobs WHERE content_hash = ? AND version = ? AND section_key = ?",
        [...key, name],
      );
      parts.push({ section: name.slice(0, name.lastIndexOf(PART_SEPARATOR)), data: row?.data ?? "" });
    }
    return parts.length > 0 ? parts : null;
  }

  async write(textVersion: string, { nextPart, language, sentenceCount }: SearchIndexBlob): Promise<void> {
    const host = await this.#loadHost();
    const createdAt = Date.now();
    await host.transaction(async (tx) => {
      await tx.run("DELETE FROM search_index_blobs WHERE content_hash = ?", [textVersion]);
      // The text may have been removed or corrected while it was indexed.
      const kept = await tx.queryAll("SELECT 1 FROM sentence_meta WHERE content_hash = ?", [textVersion]);
      if (kept.length === 0) return;
      let number = 0;
      for (let part = await nextPart(); part; part = await nextPart()) {
        const key = part.section + PART_SEPARATOR + String(number).padStart(6, "0");
        number += 1;
        await tx.run(
          `INSERT INTO search_index_blobs (content_hash, version, section_key, section_data, language,
             sentence_count, created_at) VALUES (?, ?, ?, ?, ?, ?, ?)`,
          [textVersion, SEARCH_INDEX_VERSION, key, part.data, language, sentenceCount, createdAt],
        );
      }
    });
  }
}
