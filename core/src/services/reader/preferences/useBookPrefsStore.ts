import { useLayoutEffect } from "react";
import { create } from "zustand";
import { analytics } from "#core/base/analytics/analytics.ts";
import { DisplayChange, DisplaySaveFail } from "#core/base/analytics/analyticsEvents.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { BookOverrides } from "#core/data/backend/records/preferences.ts";
import { getPreferencesRepository } from "#core/data/repositories.ts";
import { onPersonLeaves } from "#core/session/onPersonLeaves.ts";
import { createSaver } from "./createSaver.ts";
import { type DisplayEdit, type DisplaySetters, displaySetters } from "./displaySetters.ts";
import { sanitizeRecallKinds, toggledRecallKinds } from "./readingPreferences.ts";
import { keepWhenClosing, takeUnsaved } from "./unsavedDisplay.ts";
import { type PrefsStatus, useReadingPrefsStore } from "./useReadingPrefsStore.ts";

interface BookPrefsState extends DisplaySetters {
  bookId: string | null;
  bookTitle: string | null;
  bookLanguage: string | null;
  /** What this book changes of the preferences for all books. */
  prefs: BookOverrides;
  status: PrefsStatus;
  load(bookId: string): Promise<void>;
  /** Drops the book's own preferences, so that it follows those for all books again. */
  clear(): Promise<void>;
}

/**
 * A book whose preferences are in use. They are always the stored ones with the edits made since, so that no stored one
 * is overwritten unread.
 */
interface OpenBook {
  bookId: string;
  stored: BookOverrides | null;
  /** True when the reader has dropped the stored preferences. That has to be saved before the edits. */
  isCleared: boolean;
  edits: DisplayEdit[];
  unsavedKeys: ReadonlySet<string>;
}

const noBook = { bookId: null, bookTitle: null, bookLanguage: null, prefs: {}, status: "idle" as PrefsStatus };

const saver = createSaver();
let open: OpenBook | undefined;
/** Books with changes that aren't saved yet: the open one, and others that were left too early. */
const unsavedBooks = new Set<OpenBook>();

/** The display preferences of one book. */
export const useBookPrefsStore = create<BookPrefsState>((set, get) => {
  const edit = (change: DisplayEdit) => {
    const book = open;
    if (!book) return;
    const patch = change(get().prefs);
    clientLogger.info("[bookPrefs] set", { bookId: book.bookId, patch });
    book.edits.push(change);
    set(({ prefs }) => ({ prefs: { ...prefs, ...patch } }));
    saveSoon(book, patch);
  };

  return {
    ...noBook,

    async load(bookId) {
      // Only the changes of the last book are waited for. Those of earlier books, which couldn't be saved, hold up
      // nothing.
      const saved = open && unsavedBooks.has(open) && saver.flush();
      const book = [...unsavedBooks].find((unsaved) => unsaved.bookId === bookId) ?? {
        bookId,
        stored: null,
        isCleared: false,
        edits: [],
        unsavedKeys: new Set(),
      };
      open = book;
      // A book that is opened once more keeps its look meanwhile.
      set((before) => ({ ...(before.bookId === bookId ? before : noBook), bookId, status: "loading" }));
      try {
        await saved;
        const answer = await getPreferencesRepository().getBookSettings(bookId);
        book.stored ??= answer.prefs;
        if (open !== book) return;
        const unsaved = takeUnsaved(bookId);
        if (unsaved) {
          const { isCleared, ...changes } = unsaved;
          if (isCleared) Object.assign(book, { stored: {}, isCleared });
          book.edits.unshift(() => changes);
          saveSoon(book, changes);
        }
        const prefs = overridesOf(book, book.stored);
        set({ prefs, bookTitle: answer.book.title, bookLanguage: answer.book.language, status: "ready" });
        clientLogger.info("[bookPrefs] loaded", {
          bookId,
          hasOverrides: Object.keys(prefs).length,
          keptLocalEdit: book.edits.length > 0,
        });
      } catch (error) {
        if (open !== book) return;
        clientLogger.report.warn("[bookPrefs] load failed", error, { bookId });
        set({ status: "error" });
      }
    },

    ...displaySetters(edit),
    setFontSize: (fontSize) => edit(() => ({ fontSize })),
    toggleRecallKind: (kind) =>
      edit(({ recallKinds }) => ({
        recallKinds: toggledRecallKinds(
          sanitizeRecallKinds(recallKinds) ?? useReadingPrefsStore.getState().prefs.recallKinds,
          kind,
        ),
      })),

    async clear() {
      const book = open;
      if (!book) return;
      Object.assign(book, { stored: {}, isCleared: true, edits: [], unsavedKeys: new Set() });
      set({ prefs: {}, status: "ready" });
      saveSoon(book, {});
      await saver.flush();
    },
  };
});

function overridesOf(book: OpenBook, stored: BookOverrides): BookOverrides {
  return book.edits.reduce((overrides, change) => Object.assign(overrides, change(overrides)), { ...stored });
}

function saveSoon(book: OpenBook, changes: BookOverrides): void {
  book.unsavedKeys = new Set([...book.unsavedKeys, ...Object.keys(changes)]);
  unsavedBooks.add(book);
  saver.schedule(saveBooks);
}

async function saveBooks(): Promise<void> {
  await Promise.all(Array.from(unsavedBooks, saveBook));
  if (unsavedBooks.size > 0) saver.retry(saveBooks);
}

async function saveBook(book: OpenBook): Promise<void> {
  const { unsavedKeys } = book;
  if (book.isCleared && !(await forget(book))) return;
  if (unsavedKeys.size > 0 && !(await persist(book, [...unsavedKeys]))) return;
  // The book has more to save if it was changed again meanwhile.
  if (book.unsavedKeys === unsavedKeys) unsavedBooks.delete(book);
}

/** Saves a book's settings. False when that has to be tried again. */
async function persist(book: OpenBook, settings: string[]): Promise<boolean> {
  const { bookId } = book;
  try {
    const repository = getPreferencesRepository();
    book.stored ??= (await repository.getBookSettings(bookId)).prefs;
    // Another person has signed in, for whom these changes must not be saved.
    if (!unsavedBooks.has(book)) return false;
    await repository.putBookSettings(bookId, overridesOf(book, book.stored), settings);
    // If the book's preferences couldn't be loaded before, they are known now and can be shown.
    if (open === book) useBookPrefsStore.setState({ prefs: overridesOf(book, book.stored), status: "ready" });
    for (const setting of settings) analytics.track(DisplayChange, { setting, scope: "this-book" });
    clientLogger.info("[bookPrefs] saved", { bookId });
    return true;
  } catch (error) {
    analytics.track(DisplaySaveFail, { scope: "this-book" });
    clientLogger.report.warn("[bookPrefs] save failed", error, { bookId });
    return false;
  }
}

/** Deletes a book's stored settings. False when that has to be tried again. */
async function forget(book: OpenBook): Promise<boolean> {
  const { bookId } = book;
  try {
    await getPreferencesRepository().deleteBookSettings(bookId);
    book.isCleared = false;
    return true;
  } catch (error) {
    clientLogger.report.warn("[bookPrefs] clear failed", error, { bookId });
    return false;
  }
}

onPersonLeaves({ save: saver.flush, forget: dropPendingBookPrefs });
keepWhenClosing(() =>
  Array.from(unsavedBooks, (book) => ({
    scope: book.bookId,
    prefs: overridesOf(book, book.stored ?? {}),
    edited: book.stored ? [...book.unsavedKeys] : [],
    isCleared: book.isCleared,
  })),
);

/** Forgets what the previous person changed and did not save. */
function dropPendingBookPrefs(): void {
  saver.cancel();
  open = undefined;
  unsavedBooks.clear();
  useBookPrefsStore.setState(noBook);
}

export function useBookPrefsLoad(bookId: string | undefined): void {
  // The preferences are asked for before anything is painted, since the reader isn't drawn without them.
  useLayoutEffect(() => {
    if (bookId) void useBookPrefsStore.getState().load(bookId);
  }, [bookId]);
}
