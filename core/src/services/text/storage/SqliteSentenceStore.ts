import { loadSqliteHost } from "#core/data/sqlite/loadSqliteHost.ts";
import type { SqlExecutor, SqliteHost, TransactionHandle } from "#core/data/sqlite/SqliteHost.ts";
import type { LayoutKey, PageBoundary, SentenceMeta } from "../pages/pages.ts";
import { type SentenceRecord, sentencesOfPage, sentencesWith } from "../sentences/sentences.ts";
import {
  INSERT_SENTENCES,
  SENTENCE_COLUMNS,
  type SentenceMetaRow,
  type SentenceRow,
  sentenceFromRow,
  sentenceMetaFromRow,
  sentencesAsJson,
} from "./sentenceRows.ts";
import { TEXT_VERSION_SEPARATOR } from "./textVersion.ts";

/** One answer of the bridge is handled in one go, so a whole book comes in many. */
const ROWS_PER_READ = 1000;
/** Few enough that writing them out doesn't hold up the page. */
const ROWS_PER_WRITE = 500;

/** The pages stored for the text of a book, whatever its version. */
export interface PagesOfBook {
  /** Of the text. */
  contentHash: string | null;
  meta: SentenceMeta | null;
}

/**
 * The sentences and pages of books, kept from one opening to the next. Every `textVersion` is a key that
 * `textVersionOf` made; of one text only the version written last is kept.
 */
export class SqliteSentenceStore {
  readonly #loadHost: () => Promise<SqliteHost>;
  /**
   * The last book read or written whole: a new layout starts from all of its sentences, and no turn of its pages waits
   * for the database, which may have much to write.
   */
  #whole: { textVersion: string; records: readonly SentenceRecord[] } | undefined;
  /** Counted, to tell whether a text has changed while it was read. */
  #writes = 0;

  constructor(loadHost: () => Promise<SqliteHost>) {
    this.#loadHost = loadHost;
  }

  async commit(
    textVersion: string,
    records: readonly SentenceRecord[],
    layoutKey: LayoutKey,
    sanitizerVersion: number,
    paginationVersion: number,
  ): Promise<void> {
    await this.#write(textVersion, records, async (tx) => {
      await writeSentences(tx, textVersion, records);
      await insertSentenceMeta(tx, textVersion, records, layoutKey, sanitizerVersion, paginationVersion);
    });
  }

  /** For a new layout of sentences that are stored already. */
  async bulkUpdatePageNumber(
    textVersion: string,
    records: readonly SentenceRecord[],
    layoutKey: LayoutKey,
    sanitizerVersion: number,
    paginationVersion: number,
  ): Promise<void> {
    await this.#write(textVersion, records, async (tx) => {
      const [stored] = await tx.queryAll<{ count: number }>(
        "SELECT COUNT(*) AS count FROM sentences_real WHERE content_hash = ?",
        [textVersion],
      );
      if (stored?.count === records.length) {
        await updatePageNumbers(tx, textVersion, records);
        await tx.run("DELETE FROM sentence_meta WHERE content_hash = ?", [textVersion]);
      } else {
        await writeSentences(tx, textVersion, records);
      }
      await insertSentenceMeta(tx, textVersion, records, layoutKey, sanitizerVersion, paginationVersion);
    });
  }

  async deleteAll(textVersion: string): Promise<void> {
    await this.#write(textVersion, undefined, (tx) => deleteVersions(tx, textVersion));
  }

  /** Removes the texts that no book on this computer has any more. */
  async deleteUnused(): Promise<void> {
    const host = await this.#loadHost();
    const rows = await host.queryAll<{ content_hash: string }>(
      `SELECT content_hash FROM sentence_meta WHERE NOT EXISTS (SELECT 1 FROM hybrid_books WHERE deleted = 0
         AND hybrid_books.content_hash = substr(sentence_meta.content_hash, 1,
           instr(sentence_meta.content_hash || '${TEXT_VERSION_SEPARATOR}', '${TEXT_VERSION_SEPARATOR}') - 1))`,
    );
    for (const { content_hash } of rows) await this.deleteAll(content_hash);
  }

  async hasReal(textVersion: string): Promise<boolean> {
    return (await this.getRealMeta(textVersion)) !== null;
  }

  async getRealMeta(textVersion: string): Promise<SentenceMeta | null> {
    const host = await this.#loadHost();
    const [row] = await host.queryAll<SentenceMetaRow>("SELECT * FROM sentence_meta WHERE content_hash = ?", [
      textVersion,
    ]);
    return row ? sentenceMetaFromRow(row) : null;
  }

  /** Undefined for a book that isn't on this computer. */
  async findPagesOfBook(bookId: string): Promise<PagesOfBook | undefined> {
    const host = await this.#loadHost();
    const [row] = await host.queryAll<SentenceMetaRow & { text_hash: string | null }>(
      `SELECT sentence_meta.*, book.content_hash AS text_hash FROM hybrid_books AS book LEFT JOIN sentence_meta
         ON sentence_meta.content_hash = book.content_hash
         OR (sentence_meta.content_hash >= book.content_hash || '${TEXT_VERSION_SEPARATOR}'
           AND sentence_meta.content_hash < book.content_hash || '${TEXT_VERSION_SEPARATOR}~')
       WHERE book.id = ?`,
      [bookId],
    );
    return row && { contentHash: row.text_hash, meta: row.content_hash === null ? null : sentenceMetaFromRow(row) };
  }

  async getRealTotalPages(textVersion: string): Promise<number> {
    return (await this.getRealMeta(textVersion))?.totalPages ?? 0;
  }

  async getRealAll(textVersion: string): Promise<SentenceRecord[]> {
    for (;;) {
      if (this.#whole?.textVersion === textVersion) return [...this.#whole.records];
      const host = await this.#loadHost();
      const writes = this.#writes;
      const records: SentenceRecord[] = [];
      let part: SentenceRecord[];
      do {
        // No transaction: a search or a page that is asked for meanwhile gets its turn.
        part = await selectSentences(
          host,
          textVersion,
          `AND sentence_idx >= ? ORDER BY sentence_idx LIMIT ${ROWS_PER_READ}`,
          [records.length],
        );
        for (const record of part) records.push(record);
      } while (part.length === ROWS_PER_READ);
      if (writes === this.#writes) this.#whole = { textVersion, records };
    }
  }

  /** In the order of `sentenceIdxs`. */
  async getRealSentences(textVersion: string, sentenceIdxs: readonly number[]): Promise<SentenceRecord[]> {
    const whole = this.#whole;
    if (whole?.textVersion === textVersion) return sentenceIdxs.flatMap((at) => whole.records[at] ?? []);
    const host = await this.#loadHost();
    const records = await selectSentences(host, textVersion, "AND sentence_idx IN (SELECT value FROM json_each(?))", [
      JSON.stringify(sentenceIdxs),
    ]);
    const byIdx = new Map(records.map((record) => [record.sentenceIdx, record]));
    return sentenceIdxs.flatMap((at) => byIdx.get(at) ?? []);
  }

  /** The first sentences that show a text. */
  async findReal(textVersion: string, shown: string, limit: number): Promise<number[]> {
    if (this.#whole?.textVersion === textVersion) return sentencesWith(this.#whole.records, shown, limit);
    const host = await this.#loadHost();
    const rows = await host.queryAll<{ at: number }>(
      `SELECT sentence_idx AS at FROM sentences_real WHERE content_hash = ? AND instr(display_text, ?)
       ORDER BY sentence_idx LIMIT ?`,
      [textVersion, shown, limit],
    );
    return rows.map(({ at }) => at);
  }

  async getRealRange(textVersion: string, from: number, to: number): Promise<SentenceRecord[]> {
    if (this.#whole?.textVersion === textVersion) return this.#whole.records.slice(from, to);
    const host = await this.#loadHost();
    return selectSentences(host, textVersion, "AND sentence_idx >= ? AND sentence_idx < ? ORDER BY sentence_idx", [
      from,
      to,
    ]);
  }

  async getRealByPage(textVersion: string, pageNumber: number): Promise<SentenceRecord[]> {
    if (this.#whole?.textVersion === textVersion) return sentencesOfPage(this.#whole.records, pageNumber);
    const host = await this.#loadHost();
    // The plus keeps SQLite from going through the whole book, whose index has the wanted order.
    return selectSentences(host, textVersion, "AND page_number = ? ORDER BY +sentence_idx", [pageNumber]);
  }

  async getRealSentence(textVersion: string, sentenceIdx: number): Promise<SentenceRecord | null> {
    const [record] = await this.getRealRange(textVersion, sentenceIdx, sentenceIdx + 1);
    return record ?? null;
  }

  async getPageBoundaries(textVersion: string): Promise<PageBoundary[]> {
    const host = await this.#loadHost();
    return host.queryAll<PageBoundary>(
      `SELECT page_number AS pageNumber, MIN(sentence_idx) AS firstSentenceIdx, MIN(raw_start) AS rawStart
       FROM sentences_real WHERE content_hash = ? GROUP BY page_number ORDER BY page_number`,
      [textVersion],
    );
  }

  async #write(
    textVersion: string,
    records: readonly SentenceRecord[] | undefined,
    work: (tx: TransactionHandle) => Promise<void>,
  ): Promise<void> {
    this.#whole = undefined;
    const host = await this.#loadHost();
    try {
      await host.transaction(work);
      this.#whole = records && { textVersion, records };
    } finally {
      this.#writes += 1;
    }
  }
}

function selectSentences(
  executor: SqlExecutor,
  textVersion: string,
  condition: string,
  params: (number | string)[],
): Promise<SentenceRecord[]> {
  return executor
    .queryAll<SentenceRow>(`SELECT ${SENTENCE_COLUMNS} FROM sentences_real WHERE content_hash = ? ${condition}`, [
      textVersion,
      ...params,
    ])
    .then((rows) => rows.map(sentenceFromRow));
}

async function writeSentences(
  tx: TransactionHandle,
  textVersion: string,
  records: readonly SentenceRecord[],
): Promise<void> {
  await deleteVersions(tx, textVersion);
  for (let start = 0; start < records.length; start += ROWS_PER_WRITE) {
    await tx.run(INSERT_SENTENCES, [textVersion, sentencesAsJson(records.slice(start, start + ROWS_PER_WRITE))]);
  }
}

async function insertSentenceMeta(
  tx: TransactionHandle,
  textVersion: string,
  records: readonly SentenceRecord[],
  { fontSize, pageWidth, pageHeight, fontFamily }: LayoutKey,
  sanitizerVersion: number,
  paginationVersion: number,
): Promise<void> {
  const totalPages = records.reduce((highest, { pageNumber }) => Math.max(highest, pageNumber), 0);
  await tx.run(
    `INSERT INTO sentence_meta (content_hash, total_pages, font_size, page_width, page_height, font_family,
       sanitizer_version, pagination_version) VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
    [textVersion, totalPages, fontSize, pageWidth, pageHeight, fontFamily, sanitizerVersion, paginationVersion],
  );
}

/** All page numbers go in one JSON text, by sentence index. Not materialized, it is gone through for each sentence. */
async function updatePageNumbers(
  tx: TransactionHandle,
  textVersion: string,
  records: readonly SentenceRecord[],
): Promise<void> {
  await tx.run(
    `WITH page AS MATERIALIZED (SELECT key, value FROM json_each(?))
     UPDATE sentences_real SET page_number = page.value FROM page
     WHERE content_hash = ? AND sentence_idx = page.key`,
    [JSON.stringify(records.map((record) => record.pageNumber)), textVersion],
  );
}

async function deleteVersions(tx: TransactionHandle, textVersion: string): Promise<void> {
  const contentHash = textVersion.split(TEXT_VERSION_SEPARATOR)[0] as string;
  const versions = `${contentHash}${TEXT_VERSION_SEPARATOR}`;
  for (const table of ["sentences_real", "sentence_meta", "search_index_blobs"]) {
    await tx.run(`DELETE FROM ${table} WHERE content_hash = ? OR (content_hash >= ? AND content_hash < ?)`, [
      contentHash,
      versions,
      `${versions}~`,
    ]);
  }
}

let store: SqliteSentenceStore | undefined;

export function getSqliteSentenceStore(): SqliteSentenceStore {
  store ??= new SqliteSentenceStore(loadSqliteHost);
  return store;
}
