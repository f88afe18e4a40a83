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
  /** The book follows the preferences for all books again. */
  clear(): Promise<void>;
}

/** A book's overrides are always its stored ones with the edits since made on them, so none is written over unread. */
interface OpenBook {
  bookId: string;
  stored: BookOverrides | null;
  /** The reader wants none of the stored ones any more, which is to be saved before the edits. */
  isCleared: boolean;
  edits: DisplayEdit[];
  unsavedKeys: ReadonlySet<string>;
}

const noBook = { bookId: null, bookTitle: null, bookLanguage: null, prefs: {}, status: "idle" as PrefsStatus };

const saver = createSaver();
let open: OpenBook | undefined;
/** The open one, and those that were left before their changes could be saved. */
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
      // One that was left earlier, and can't be saved, holds up no other.
      const saved = open && unsavedBooks.has(open) && saver.flush();
      const book = [...unsavedBooks].find((unsaved) => unsaved.bookId === bookId) ?? {
        bookId,
        stored: null,
        isCleared: false,
        edits: [],
        unsavedKeys: new Set(),
      };
      open = book;
      // A book that is opened once more stays on the page as it is.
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
  // Unless more was changed meanwhile.
  if (book.unsavedKeys === unsavedKeys) unsavedBooks.delete(book);
}

/** False when it has to be tried again. */
async function persist(book: OpenBook, settings: string[]): Promise<boolean> {
  const { bookId } = book;
  try {
    const repository = getPreferencesRepository();
    book.stored ??= (await repository.getBookSettings(bookId)).prefs;
    // What one person changed is never saved for the next.
    if (!unsavedBooks.has(book)) return false;
    await repository.putBookSettings(bookId, overridesOf(book, book.stored), settings);
    // After a load that failed, this is where the reader learns of the stored ones.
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

/** As above. */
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
  // Before anything is painted: the reader isn't drawn without them.
  useLayoutEffect(() => {
    if (bookId) void useBookPrefsStore.getState().load(bookId);
  }, [bookId]);
}
