import { create, type StoreApi } from "zustand";
import { useLocaleStore } from "#core/base/locale/useLocaleStore.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { platform } from "#core/base/registry/platform.ts";
import type { Book, Bookmark, ManualTocEntry, Note, VocabularyEntry } from "#core/data/backend/records.ts";
import type { PosCategory } from "#core/data/vocabulary/partsOfSpeech.ts";
import { buildMarkedWordsMap } from "#core/data/vocabulary/wordForms.ts";
import type { Page } from "#core/text/pages/pages.ts";
import { buildPageParagraphs } from "#core/text/paragraphs/classifiedParagraphs.ts";
import { takeFailedPage } from "./pageLoadFailure.ts";
import {
  applyCurrentPage,
  asyncGoToPage,
  dropWaitingJump,
  invalidatePendingPageLoads,
  knownTotalPages,
  turnPages,
} from "./pageLoading.ts";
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
  noLayout,
  noStudy,
  type PosHighlight,
  type ReaderPanel,
  type ReaderState,
  type SearchMatch,
  type ToastAction,
  type ToastTone,
} from "./readerState.ts";

const TOAST_MS = 4000;

/** Writes one field. */
type Setter<Field extends keyof ReaderState> = (value: ReaderState[Field]) => void;

interface NavigationActions {
  setBook(book: Book | null): void;
  setSentenceReader: Setter<"sentenceReader">;
  setAnchorService: Setter<"anchorService">;
  setPageIndex: Setter<"pageIndex">;
  setPaginationState: Setter<"paginationState">;
  setCompileProgress: Setter<"compileProgress">;
  setCachedLayoutKey: Setter<"cachedLayoutKey">;
  setTotalPages: Setter<"totalPages">;
  setRepaginating: Setter<"repaginating">;
  /** Null also drops the pages that are still being loaded. */
  setCurrentPage(page: Page | null): void;
  goToPage(pageNumber: number): Promise<void>;
  /** Takes any number and goes to the nearest page there is. */
  jumpToPage(pageNumber: number): Promise<void>;
  nextPage(): Promise<void>;
  prevPage(): Promise<void>;
}

interface LookupActions {
  setPOSHighlight(highlight: PosHighlight): void;
  clearPOSHighlight(): void;
  setPOSLoading: Setter<"posLoading">;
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
  /** Takes the place of an entry with the same id. */
  addVocabularyEntry(entry: VocabularyEntry): void;
  removeVocabularyEntry(id: string): void;
  setVocabularyLoading: Setter<"vocabularyLoading">;
}

interface UIActions {
  setTheme(theme: Theme): void;
  setThemeMode(mode: ThemeMode): void;
  /** Closes the panel when it is the open one. */
  setActivePanel(panel: ReaderPanel): void;
  setTargetLanguage: Setter<"targetLanguage">;
  /** Null follows the language of the UI again. */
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
export type ReaderStoreApi = Pick<StoreApi<ReaderStore>, "getState" | "setState">;

/** The reader's one store. It outlives the reader's screen. */
export const useReaderStore = create<ReaderStore>((_set, _get, store) => ({
  ...initialState,
  ...createNavigationActions(store),
  ...createLookupActions(store),
  ...createDataActions(store),
  ...createUIActions(store),
}));

/** The action of the toast that tells of a page that could not be loaded, or of pages that could not be laid out. */
export function retryFailedPage(): void {
  const { paginationState, requestRepagination, goToPage } = useReaderStore.getState();
  const page = takeFailedPage();
  if (paginationState === "failed") void requestRepagination?.();
  else if (page !== null) void goToPage(page);
}

function createNavigationActions(store: ReaderStoreApi): NavigationActions {
  const { getState: get, setState: set } = store;
  return {
    setBook(book) {
      const before = get().book;
      const opened = { book, rawContent: book?.content ?? "", loading: false, error: null };
      if (book?.id === before?.id) {
        set(opened);
        return;
      }
      invalidatePendingPageLoads();
      dropWaitingJump();
      // Lists that arrived before their book stay; those of the book that is left go with it.
      set({ ...opened, ...noLayout, ...(before && noStudy) });
    },
    setSentenceReader: (sentenceReader) => set({ sentenceReader }),
    setAnchorService: (anchorService) => set({ anchorService }),
    setPageIndex: (pageIndex) => set({ pageIndex }),
    setPaginationState: (paginationState) => set({ paginationState }),
    setCompileProgress: (compileProgress) => set({ compileProgress }),
    setCachedLayoutKey: (cachedLayoutKey) => set({ cachedLayoutKey }),
    setTotalPages: (totalPages) => set({ totalPages }),
    setRepaginating: (repaginating) =>
      set(
        repaginating
          ? { repaginating, selectedWord: null, lookupResult: null, lookupPosition: null }
          : { repaginating },
      ),
    setCurrentPage(page) {
      if (page) {
        applyCurrentPage(store, page);
      } else {
        invalidatePendingPageLoads();
        set({ currentPage: null });
      }
    },
    goToPage: (pageNumber) => asyncGoToPage(store, pageNumber),
    jumpToPage: (pageNumber) =>
      asyncGoToPage(store, Math.max(1, Math.min(pageNumber, knownTotalPages(get()) ?? Number.POSITIVE_INFINITY))),
    nextPage: () => turnPages(store, 1),
    prevPage: () => turnPages(store, -1),
  };
}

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
    clearPOSHighlight: () => highlight(null),
    setPOSLoading: (posLoading) => set({ posLoading }),
    setSelectedWord(word, position = null) {
      if (word && get().repaginating) {
        clientLogger.info("[readerActions] lookup refused: repaginating", { word });
        return;
      }
      set({ selectedWord: word, lookupPosition: position, ...(!word && { lookupResult: null }) });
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
    addBookmark: (bookmark) => set(({ bookmarks }) => ({ bookmarks: [...bookmarks, bookmark] })),
    removeBookmark: (id) => set(({ bookmarks }) => ({ bookmarks: bookmarks.filter((bookmark) => bookmark.id !== id) })),
    setBookmarkSaving: (bookmarkSaving) => set({ bookmarkSaving }),
    setReadingNotes: (readingNotes) => set({ readingNotes }),
    addReadingNote: (note) => set(({ readingNotes }) => ({ readingNotes: [...readingNotes, note] })),
    updateReadingNote: (id, patch) =>
      set(({ readingNotes }) => ({
        readingNotes: readingNotes.map((note) => (note.id === id ? { ...note, ...patch } : note)),
      })),
    removeReadingNote: (id) =>
      set(({ readingNotes }) => ({ readingNotes: readingNotes.filter((note) => note.id !== id) })),
    setNotesLoading: (notesLoading) => set({ notesLoading }),
    setNoteSaving: (noteSaving) => set({ noteSaving }),
    setVocabularyEntries: (entries) => changeVocabulary(() => entries),
    addVocabularyEntry: (entry) =>
      changeVocabulary((entries) => [...entries.filter(({ id }) => id !== entry.id), entry]),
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
      set({ toastMessage, toastTone, toastAction: toastAction ?? null });
      if (!toastMessage) return;
      setTimeout(() => {
        if (get().toastMessage === toastMessage) set({ toastMessage: null });
      }, TOAST_MS);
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
