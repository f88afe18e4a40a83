import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { Page } from "#core/text/pages/pages.ts";
import { sentenceAtRawOffset } from "#core/text/sentences/sentences.ts";
import type { SentenceReader } from "#core/text/storage/SentenceReader.ts";
import { resolveAnchor, type SavedPosition } from "./resolveAnchor.ts";
import { savePlace } from "./unsavedPlaces.ts";

/** The reader's place in a form that outlives every layout: what the sentence there begins with. */
export interface Anchor {
  text: string;
  /** The number of the sentence; -1 while it isn't known. */
  sentenceIdx: number;
}

const EMPTY_ANCHOR: Anchor = { text: "", sentenceIdx: -1 };
export const ANCHOR_TEXT_MAX = 200;

const isEmptyAnchor = ({ text, sentenceIdx }: Anchor): boolean => text === "" || sentenceIdx < 0;

/** Keeps the reading position of one book in one layout. */
export class AnchorService {
  readonly #bookId: string;
  readonly #reader: SentenceReader;
  readonly #rawContent: string;
  #anchor = EMPTY_ANCHOR;
  #rawStart: number | null = null;
  /** A saved position that is still being looked for. It is dropped when the reader turns to a page. */
  #awaited: SavedPosition | null = null;

  constructor({ bookId, reader, rawContent }: { bookId: string; reader: SentenceReader; rawContent: string }) {
    this.#bookId = bookId;
    this.#reader = reader;
    this.#rawContent = rawContent;
  }

  current(): Anchor {
    return this.#anchor;
  }

  rawStart(): number | null {
    return this.#rawStart;
  }

  /** Takes over the position that the reader had in the former layout. */
  hydrate(text: string, sentenceIdx: number, rawStart: number | null = null): void {
    this.#anchor = { text, sentenceIdx };
    this.#rawStart = rawStart;
  }

  /** Restores a saved position, as soon as all pages are ready. */
  async setByRestoreState(text: string, rawStart: number | null): Promise<void> {
    clientLogger.info("[anchorService] setByRestoreState entry", {
      bookId: this.#bookId,
      rawStart,
      state: this.#reader.state(),
    });
    this.hydrate(text, -1, rawStart);
    if (!text && rawStart === null) {
      clientLogger.info("[anchorService] setByRestoreState empty", { bookId: this.#bookId });
      return;
    }
    const awaited = { text, rawStart };
    this.#awaited = awaited;
    await this.#reader.awaitReady();
    await this.#applyBackfill(awaited);
  }

  async #applyBackfill(awaited: SavedPosition): Promise<void> {
    if (this.#awaited !== awaited) return;
    const found = await resolveAnchor(this.#reader, this.#rawContent, awaited).catch((error: unknown) => {
      clientLogger.warn("[anchorService] scan failed", error, { bookId: this.#bookId });
      return null;
    });
    if (this.#awaited !== awaited) return;
    this.#awaited = null;
    clientLogger.info("[anchorService] setByRestoreState scan resolved", {
      sentenceIdx: found?.sentence.sentenceIdx ?? -1,
      via: found?.via ?? "no-match",
    });
    if (!found) {
      clientLogger.info("[anchorService] setByRestoreState orphan → EMPTY fallback", { bookId: this.#bookId });
      this.hydrate("", -1);
    } else if (awaited.rawStart !== null) {
      this.hydrate(awaited.text, found.sentence.sentenceIdx, awaited.rawStart);
    } else {
      const { sentenceIdx, rawStart } = found.sentence;
      clientLogger.info("[anchorService] lazy backfill rawStart", { bookId: this.#bookId, sentenceIdx, rawStart });
      this.hydrate(awaited.text, sentenceIdx, rawStart);
      await this.save();
    }
  }

  /**
   * Follows the page that the reader shows. The anchor stays where it is as long as that is on the page: moved to the
   * top each time, it would wander back through the book with every change of the layout.
   */
  syncToPage(page: Page): void {
    const kept = this.#rawStart === null ? null : sentenceAtRawOffset(page.sentences, this.#rawStart);
    const sentence = kept ?? page.sentences[0];
    if (!sentence) return;
    this.#awaited = null;
    this.hydrate(sentence.displayText.slice(0, ANCHOR_TEXT_MAX), sentence.sentenceIdx, sentence.rawStart);
  }

  /** How far the reader has come in the book, from 0 to 1. */
  computeProgress(): number {
    if (this.#rawStart === null || this.#rawContent.length === 0) return 0;
    return Math.min(1, Math.max(0, this.#rawStart / this.#rawContent.length));
  }

  async save(): Promise<void> {
    const bookId = this.#bookId;
    const rawStart = this.#rawStart;
    if (isEmptyAnchor(this.#anchor) && rawStart === null) return;
    const position = { bookId, anchorText: this.#anchor.text, progress: this.computeProgress(), rawStart };
    await savePlace({ action: "saveProgress", ...position });
  }
}
