import { useCallback, useEffect, useRef, useState } from "react";
import { analytics } from "#core/base/analytics/analytics.ts";
import { BookLanguageChange } from "#core/base/analytics/analyticsEvents.ts";
import { HttpError } from "#core/base/http/HttpError.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { Book } from "#core/data/backend/records/books.ts";
import { getBooksRepository } from "#core/data/repositories.ts";
import { cleanBookTitle } from "#core/text/import/bookTitle.ts";
import { type MetadataPatch, updateBookMetadata } from "./bookshelf.ts";
import { keepUnsavedMetadata } from "./unsavedMetadata.ts";

export interface BookMetadataState {
  book: Book | null;
  status: "loading" | "ready" | "error";
  /** Entries of the table of contents. */
  chapters: number;
}

interface LoadedBook {
  book: Book;
  chapters: number;
}

interface BookEdits {
  /** To be called with the book as it was loaded, or null when it could not be. */
  start: (loaded: LoadedBook | null) => void;
  apply: (patch: MetadataPatch) => Promise<boolean>;
  /** The edits that the backend hasn't answered yet. */
  waiting: () => readonly MetadataPatch[];
}

const LOADING: BookMetadataState = { book: null, status: "loading", chapters: 0 };

export interface BookMetadata extends BookMetadataState {
  /** Resolves to false when nothing was saved. */
  applyEdit: (patch: MetadataPatch) => Promise<boolean>;
}

/** A book's details, and edits that are shown before the backend has confirmed them. */
export function useBookMetadata(bookId: string): BookMetadata {
  const [state, setState] = useState(LOADING);
  const edits = useRef<BookEdits | null>(null);

  useEffect(() => {
    const controller = new AbortController();
    const current = createEdits(bookId, (next) => {
      if (!controller.signal.aborted) setState(next);
    });
    edits.current = current;
    const keepWaiting = () => keepUnsavedMetadata(bookId, current.waiting());
    window.addEventListener("pagehide", keepWaiting);
    void loadBookMetadata(bookId, controller.signal).then((loaded) => {
      if (!controller.signal.aborted) current.start(loaded);
    });
    return () => {
      window.removeEventListener("pagehide", keepWaiting);
      controller.abort();
    };
  }, [bookId]);

  const applyEdit = useCallback(async (patch: MetadataPatch) => (await edits.current?.apply(patch)) ?? false, []);
  return { ...state, applyEdit };
}

export async function loadBookMetadata(bookId: string, signal?: AbortSignal): Promise<LoadedBook | null> {
  try {
    const { book, toc } = await getBooksRepository().loadDetail(bookId, false, { signal });
    return { book, chapters: toc.length };
  } catch (error) {
    if (signal?.aborted) return null;
    if (error instanceof HttpError) {
      clientLogger.report.error("[bookMetadata] load non-ok", { bookId, status: error.status });
    } else {
      clientLogger.report.error("[bookMetadata] load failed", error, { bookId });
    }
    return null;
  }
}

/**
 * The edits of one book. What is shown is the confirmed record with every edit that waits for its answer: a refused
 * one takes back its own fields and no other's.
 */
export function createEdits(bookId: string, show: (state: BookMetadataState) => void): BookEdits {
  let confirmed: LoadedBook | null = null;
  let waiting: MetadataPatch[] = [];
  let lastSent: Promise<unknown> = Promise.resolve();

  const update = () => {
    if (confirmed === null) return;
    show({ book: waiting.reduce(applyMetadataPatch, confirmed.book), status: "ready", chapters: confirmed.chapters });
  };

  return {
    waiting: () => waiting,

    start(loaded) {
      confirmed = loaded;
      if (loaded) update();
      else show({ book: null, status: "error", chapters: 0 });
    },

    async apply(edit) {
      const patch = presentFields(edit);
      if (confirmed === null || Object.keys(patch).length === 0) return false;
      waiting = [...waiting, patch];
      update();
      // One after the other: the backend must not take an older edit for the newer one.
      const sent = lastSent.then(() => updateBookMetadata(bookId, patch));
      lastSent = sent;
      const saved = await sent;
      waiting = waiting.filter((other) => other !== patch);
      if (saved) {
        const { language } = confirmed.book;
        confirmed = { ...confirmed, book: applyMetadataPatch(confirmed.book, patch) };
        if (patch.language !== undefined && patch.language !== language) {
          analytics.track(BookLanguageChange, { from: language, to: patch.language });
        }
        // The backend looks up publisher, year and subjects of a new ISBN.
        if (patch.isbn !== undefined) confirmed = (await loadBookMetadata(bookId)) ?? confirmed;
      }
      update();
      return saved;
    },
  };
}

/** Only what is to change. A title of nothing but blanks is no title. */
function presentFields({ title, ...rest }: MetadataPatch): MetadataPatch {
  const patch = { title: title === undefined ? undefined : cleanBookTitle(title) || undefined, ...rest };
  return Object.fromEntries(Object.entries(patch).filter(([, value]) => value !== undefined));
}

/** The book as it will look after the edit. */
export function applyMetadataPatch(book: Book, patch: MetadataPatch): Book {
  const { isbn, ...fields } = patch;
  const patched = { ...book, ...fields };
  if (isbn === undefined) return patched;
  const typed = isbn || null;
  return {
    ...patched,
    isbn: typed,
    isbn13: typed,
    isbnSource: typed && "manual",
    publisher: null,
    publishedYear: null,
    subjects: null,
  };
}

export interface BibliographicFields {
  publisher: string;
  year: string;
  subjects: string[];
}

export function bibliographicFields(book: Book | null): BibliographicFields {
  return {
    publisher: book?.publisher ?? "",
    year: book?.publishedYear ? String(book.publishedYear) : "",
    subjects: book?.subjects ?? [],
  };
}
