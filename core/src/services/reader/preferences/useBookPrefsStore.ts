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
import { PREFS_RETRY_MS, type PrefsStatus, useReadingPrefsStore } from "./useReadingPrefsStore.ts";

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
  /** Counts the people who were signed in: what one of them changed is never saved for the next. */
  person: number;
  stored: BookOverrides | null;
  edits: DisplayEdit[];
  unsavedKeys: Set<string>;
}

const noBook = { bookId: null, bookTitle: null, bookLanguage: null, prefs: {}, status: "idle" as PrefsStatus };

const saver = createSaver();
let open: OpenBook | undefined;
let currentPerson = 0;

/** The display preferences of one book. */
export const useBookPrefsStore = create<BookPrefsState>((set, get) => {
  const edit = (change: DisplayEdit) => {
    const book = open;
    if (!book) return;
    const patch = change(get().prefs);
    clientLogger.info("[bookPrefs] set", { bookId: book.bookId, patch });
    book.edits.push(change);
    for (const key of Object.keys(patch)) book.unsavedKeys.add(key);
    set(({ prefs }) => ({ prefs: { ...prefs, ...patch } }));
    saver.schedule(() => persist(book));
  };

  return {
    ...noBook,

    async load(bookId) {
      const saved = saver.flush();
      const book: OpenBook = { bookId, person: currentPerson, stored: null, edits: [], unsavedKeys: new Set() };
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
          book.edits.unshift(() => unsaved);
          for (const key of Object.keys(unsaved)) book.unsavedKeys.add(key);
          saver.schedule(() => persist(book));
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
      Object.assign(book, { stored: {}, edits: [], unsavedKeys: new Set() });
      set({ prefs: {}, status: "ready" });
      saver.schedule(() => forget(book.bookId));
      await saver.flush();
    },
  };
});

function overridesOf(book: OpenBook, stored: BookOverrides): BookOverrides {
  return book.edits.reduce((overrides, change) => Object.assign(overrides, change(overrides)), { ...stored });
}

async function persist(book: OpenBook): Promise<void> {
  const { bookId, person } = book;
  const settings = [...book.unsavedKeys];
  book.unsavedKeys.clear();
  try {
    const repository = getPreferencesRepository();
    book.stored ??= (await repository.getBookSettings(bookId)).prefs;
    if (person !== currentPerson) return;
    const prefs = overridesOf(book, book.stored);
    await repository.putBookSettings(bookId, prefs, settings);
    // After a load that failed, this is where the reader learns of the stored ones.
    if (open === book) useBookPrefsStore.setState({ prefs: overridesOf(book, book.stored), status: "ready" });
    for (const setting of settings) analytics.track(DisplayChange, { setting, scope: "this-book" });
    clientLogger.info("[bookPrefs] saved", { bookId });
  } catch (error) {
    for (const key of settings) book.unsavedKeys.add(key);
    analytics.track(DisplaySaveFail, { scope: "this-book" });
    clientLogger.report.warn("[bookPrefs] save failed", error, { bookId });
    if (open === book) saver.schedule(() => persist(book), PREFS_RETRY_MS);
  }
}

async function forget(bookId: string): Promise<void> {
  try {
    await getPreferencesRepository().deleteBookSettings(bookId);
  } catch (error) {
    clientLogger.report.warn("[bookPrefs] clear failed", error, { bookId });
  }
}

onPersonLeaves({ save: saver.flush, forget: dropPendingBookPrefs });
keepWhenClosing(() => {
  const { bookId, prefs } = useBookPrefsStore.getState();
  return { scope: bookId ?? "", prefs, edited: open?.stored ? [...open.unsavedKeys] : [] };
});

/** Forgets what the previous person changed and did not save. */
function dropPendingBookPrefs(): void {
  saver.cancel();
  open = undefined;
  currentPerson += 1;
  useBookPrefsStore.setState(noBook);
}

export function useBookPrefsLoad(bookId: string | undefined): void {
  // Before anything is painted: the reader isn't drawn without them.
  useLayoutEffect(() => {
    if (bookId) void useBookPrefsStore.getState().load(bookId);
  }, [bookId]);
}
