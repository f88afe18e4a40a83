import { create, type StoreApi } from "zustand";
import { useLocaleStore } from "#core/base/locale/useLocaleStore.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { platform } from "#core/base/registry/platform.ts";
import type { Bookmark, ManualTocEntry, Note } from "#core/data/backend/records/notes.ts";
import type { VocabularyEntry } from "#core/data/backend/records/vocabulary.ts";
import type { PosCategory } from "#core/data/vocabulary/partsOfSpeech.ts";
import { buildMarkedWordsMap } from "#core/data/vocabulary/wordForms.ts";
import { onPersonLeaves } from "#core/session/onPersonLeaves.ts";
import { buildPageParagraphs, type PosHighlight } from "#core/text/paragraphs/classifiedParagraphs.ts";
import type { SearchMatch } from "#core/text/search/SearchService.ts";
import { createNavigationActions, type NavigationActions } from "./navigationActions.ts";
import {
  currentScheduledTheme,
  THEME_KEY,
  THEME_MODE_KEY,
  type Theme,
  type ThemeMode,
} from "./preferences/themeSchedule.ts";
import {
  type AnalyzedSentence,
  initialState,
  type LookupResult,
  type ReaderPanel,
  type ReaderState,
  type Setter,
  type ToastAction,
  type ToastTone,
} from "./readerState.ts";

const TOAST_MS = 4000;
let toastTimer: ReturnType<typeof setTimeout> | undefined;

interface LookupActions {
  setPOSHighlight(highlight: PosHighlight): void;
  clearPOSHighlight(): void;
  setSelectedWord(word: string | null, position?: ReaderState["lookupPosition"]): void;
  setLookupResult(result: LookupResult | null): void;
  setSelectedText(text: string | null): void;
  setAnalysisResults(results: AnalyzedSentence[]): void;
  setAnalysisLoading: Setter<"analysisLoading">;
  togglePOSCategory(category: PosCategory): void;
}

interface DataActions {
  setManualTocOverlay(entries: ManualTocEntry[]): void;
  setRequestRepagination: Setter<"requestRepagination">;
  setBookmarks: Setter<"bookmarks">;
  addBookmark(bookmark: Bookmark): void;
  removeBookmark(id: string): void;
  setBookmarkSaving: Setter<"bookmarkSaving">;
  setReadingNotes: Setter<"readingNotes">;
  addReadingNote(note: Note): void;
  updateReadingNote(id: string, patch: Partial<Note>): void;
  removeReadingNote(id: string): void;
  setNotesLoading: Setter<"notesLoading">;
  setNoteSaving: Setter<"noteSaving">;
  setVocabularyEntries(entries: VocabularyEntry[]): void;
  addVocabularyEntry(entry: VocabularyEntry): void;
  removeVocabularyEntry(id: string): void;
  setVocabularyLoading: Setter<"vocabularyLoading">;
}

interface UIActions {
  setTheme(theme: Theme): void;
  setThemeMode(mode: ThemeMode): void;
  /** Opens a panel, or closes it when it is the open one. */
  setActivePanel(panel: ReaderPanel): void;
  setTargetLanguage: Setter<"targetLanguage">;
  /** Sets the language of meanings and translations. Null follows the language of the UI again. */
  setTargetLanguageOverride: Setter<"targetLanguageOverride">;
  setSearchOpen(open: boolean): void;
  setSearchQuery(query: string): void;
  setSearchMatches(matches: SearchMatch[], query: string): void;
  setSearchCurrentIndex: Setter<"searchCurrentIndex">;
  setSearchIndexReady: Setter<"searchIndexReady">;
  setToastMessage(message: string | null, tone?: ToastTone, action?: ToastAction): void;
  setLoading: Setter<"loading">;
  setError: Setter<"error">;
  reset(): void;
}

export type ReaderStore = ReaderState & NavigationActions & LookupActions & DataActions & UIActions;
type ReaderStoreApi = Pick<StoreApi<ReaderStore>, "getState" | "setState">;

/** The reader's one store. It outlives the reader's screen. */
export const useReaderStore = create<ReaderStore>((_set, _get, store) => ({
  ...initialState,
  ...createNavigationActions(store),
  ...createLookupActions(store),
  ...createDataActions(store),
  ...createUIActions(store),
}));

function createLookupActions({ getState: get, setState: set }: ReaderStoreApi): LookupActions {
  const highlight = (posHighlight: PosHighlight | null) => {
    const { currentPage } = get();
    set({
      posHighlight,
      ...(currentPage && { classifiedParagraphs: buildPageParagraphs(currentPage, posHighlight) }),
    });
  };
  return {
    setPOSHighlight: highlight,
    clearPOSHighlight: () => get().posHighlight && highlight(null),
    setSelectedWord(word, position = null) {
      if (word && get().repaginating) {
        clientLogger.info("[readerActions] lookup refused: repaginating", { word });
        return;
      }
      set({ selectedWord: word, lookupPosition: position, lookupResult: null });
    },
    setLookupResult: (lookupResult) => set({ lookupResult }),
    setSelectedText: (selectedText) => set({ selectedText, ...(!selectedText && { analysisResults: [] }) }),
    setAnalysisResults: (analysisResults) => set({ analysisResults, analysisLoading: false }),
    setAnalysisLoading: (analysisLoading) => set({ analysisLoading }),
    togglePOSCategory: (category) =>
      set((state) => {
        const posEnabledCategories = new Set(state.posEnabledCategories);
        if (!posEnabledCategories.delete(category)) posEnabledCategories.add(category);
        return { posEnabledCategories };
      }),
  };
}

/** Adds an item, in place of one with the same id: a list may have brought it before its creation was answered. */
function withItem<Item extends { id: string }>(items: readonly Item[], item: Item): Item[] {
  return [...items.filter(({ id }) => id !== item.id), item];
}

function createDataActions({ setState: set }: ReaderStoreApi): DataActions {
  const changeVocabulary = (change: (entries: VocabularyEntry[]) => VocabularyEntry[]) =>
    set((state) => {
      const vocabularyEntries = change(state.vocabularyEntries);
      return { vocabularyEntries, markedWordsMap: buildMarkedWordsMap(vocabularyEntries) };
    });
  return {
    setManualTocOverlay: (manualTocOverlay) => set({ manualTocOverlay }),
    setRequestRepagination: (requestRepagination) => set({ requestRepagination }),
    setBookmarks: (bookmarks) => set({ bookmarks }),
    addBookmark: (bookmark) => set(({ bookmarks }) => ({ bookmarks: withItem(bookmarks, bookmark) })),
    removeBookmark: (id) => set(({ bookmarks }) => ({ bookmarks: bookmarks.filter((bookmark) => bookmark.id !== id) })),
    setBookmarkSaving: (bookmarkSaving) => set({ bookmarkSaving }),
    setReadingNotes: (readingNotes) => set({ readingNotes }),
    addReadingNote: (note) => set(({ readingNotes }) => ({ readingNotes: withItem(readingNotes, note) })),
    updateReadingNote: (id, patch) =>
      set(({ readingNotes }) => ({
        readingNotes: readingNotes.map((note) => (note.id === id ? { ...note, ...patch } : note)),
      })),
    removeReadingNote: (id) =>
      set(({ readingNotes }) => ({ readingNotes: readingNotes.filter((note) => note.id !== id) })),
    setNotesLoading: (notesLoading) => set({ notesLoading }),
    setNoteSaving: (noteSaving) => set({ noteSaving }),
    setVocabularyEntries: (entries) => changeVocabulary(() => entries),
    addVocabularyEntry: (entry) => changeVocabulary((entries) => withItem(entries, entry)),
    removeVocabularyEntry: (id) => changeVocabulary((entries) => entries.filter((entry) => entry.id !== id)),
    setVocabularyLoading: (vocabularyLoading) => set({ vocabularyLoading }),
  };
}

function createUIActions({ getState: get, setState: set }: ReaderStoreApi): UIActions {
  return {
    setTheme(theme) {
      set({ theme, themeMode: "manual" });
      platform.setTheme(theme);
      platform.storage.set(THEME_KEY, theme);
      platform.storage.set(THEME_MODE_KEY, "manual");
    },
    setThemeMode(themeMode) {
      const theme = themeMode === "auto" ? currentScheduledTheme() : get().theme;
      set({ themeMode, theme });
      platform.setTheme(theme);
      platform.storage.set(THEME_MODE_KEY, themeMode);
    },
    setActivePanel: (panel) => set(({ activePanel }) => ({ activePanel: activePanel === panel ? "none" : panel })),
    setTargetLanguage: (targetLanguage) => set({ targetLanguage }),
    setTargetLanguageOverride: (override) =>
      set({ targetLanguageOverride: override, targetLanguage: override ?? useLocaleStore.getState().locale }),
    setSearchOpen: (searchOpen) =>
      set({ searchOpen, searchMatches: [], searchCurrentIndex: 0, ...(!searchOpen && { searchQuery: "" }) }),
    setSearchQuery: (searchQuery) => set({ searchQuery, searchMatches: [], searchCurrentIndex: 0 }),
    setSearchMatches: (searchMatches, searchMatchesFor) => set({ searchMatches, searchMatchesFor }),
    setSearchCurrentIndex: (searchCurrentIndex) => set({ searchCurrentIndex }),
    setSearchIndexReady: (searchIndexReady) => set({ searchIndexReady }),
    setToastMessage(toastMessage, toastTone = "error", toastAction) {
      clearTimeout(toastTimer);
      set({ toastMessage, toastTone, toastAction: toastAction ?? null });
      if (toastMessage) toastTimer = setTimeout(() => set({ toastMessage: null }), TOAST_MS);
    },
    setLoading: (loading) => set({ loading }),
    setError: (error) => set({ error, loading: false }),
    reset: () => set(initialState),
  };
}

function followUiLocale({ locale }: { locale: string }): void {
  const { targetLanguageOverride, targetLanguage } = useReaderStore.getState();
  if (targetLanguageOverride === null && targetLanguage !== locale) {
    useReaderStore.setState({ targetLanguage: locale });
  }
}

useLocaleStore.subscribe(followUiLocale);
queueMicrotask(() => followUiLocale(useLocaleStore.getState()));

onPersonLeaves({ forget: () => useReaderStore.getState().setBook(null) });
