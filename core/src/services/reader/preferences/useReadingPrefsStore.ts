import { create } from "zustand";
import { analytics } from "#core/base/analytics/analytics.ts";
import { DisplayChange, DisplaySaveFail } from "#core/base/analytics/analyticsEvents.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { InkTool } from "#core/data/backend/records/ink.ts";
import type { BookOverrides } from "#core/data/backend/records/preferences.ts";
import { editedFields, mergeEdits } from "#core/data/outbox/mergeEdits.ts";
import { getPreferencesRepository } from "#core/data/repositories.ts";
import { onPersonLeaves } from "#core/session/onPersonLeaves.ts";
import { createSaver } from "./createSaver.ts";
import { type DisplaySetters, displaySetters } from "./displaySetters.ts";
import { INK_PALETTE_MAX, ReadingPreferences, suggestedInkColor, toggledRecallKinds } from "./readingPreferences.ts";
import { ALL_BOOKS, keepWhenClosing, takeUnsaved } from "./unsavedDisplay.ts";

export type PrefsStatus = "idle" | "loading" | "ready" | "error";

/** Whether a load has ended, successfully or not. */
export function isSettledStatus(status: PrefsStatus): boolean {
  return status === "ready" || status === "error";
}

type Edit = (prefs: ReadingPreferences) => Partial<ReadingPreferences> | BookOverrides;

interface ReadingPrefsState extends DisplaySetters {
  prefs: ReadingPreferences;
  status: PrefsStatus;
  /** The preferences as they were last loaded or saved. */
  lastSynced: ReadingPreferences;
  load(): Promise<void>;
  /** Takes over what was changed on another computer. Changes made here that aren't saved yet stay. */
  refresh(): Promise<void>;
  setInkTool(tool: InkTool): void;
  /** Sets the colour of the current tool. */
  setInkColor(color: string): void;
  editPaletteColor(index: number, color: string): void;
  /** Adds a colour to the palette and gives it; null when the palette is full. */
  addPaletteColor(): string | null;
  removePaletteColor(index: number): void;
}

const initial = {
  prefs: ReadingPreferences.DEFAULT,
  status: "idle" as PrefsStatus,
  lastSynced: ReadingPreferences.DEFAULT,
};

const saver = createSaver();

/**
 * Changes made before the stored preferences are known. They are then applied to those, so that no other preference is
 * lost.
 */
let earlyEdits: Edit[] = [];
let loading: Promise<void> | undefined;
/** Counts the people whose preferences were shown, so that answers for an earlier one can be dropped. */
let generation = 0;

/** The display preferences for all books. */
export const useReadingPrefsStore = create<ReadingPrefsState>((set, get) => {
  const edit = (change: Edit) => {
    if (get().status !== "ready") earlyEdits.push(change);
    set(({ prefs }) => ({ prefs: applyEdit(prefs, change) }));
    saver.schedule(persistNow);
  };
  const editInk = (change: (ink: ReadingPreferences["ink"]) => Partial<ReadingPreferences["ink"]>) =>
    edit(({ ink }) => ({ ink: { ...ink, ...change(ink) } }));

  return {
    ...initial,
    load() {
      if (loading) return loading;
      const run = loadPrefs().finally(() => {
        if (loading === run) loading = undefined;
      });
      loading = run;
      return run;
    },
    refresh: refreshPrefs,
    ...displaySetters(edit),
    setFontSize: (fontSize) => edit(() => ({ fontSize, fontSizeIsDefault: false })),
    setInkTool: (tool) => editInk(() => ({ tool })),
    setInkColor: (color) => editInk(({ tool }) => ({ [tool]: color })),
    editPaletteColor: (index, color) =>
      editInk(({ palette }) => ({ palette: palette.map((old, at) => (at === index ? color : old)) })),
    addPaletteColor() {
      const { palette } = get().prefs.ink;
      if (palette.length >= INK_PALETTE_MAX) return null;
      const added = suggestedInkColor(palette);
      editInk((ink) => ({ palette: [...ink.palette, added] }));
      return added;
    },
    removePaletteColor(index) {
      if (get().prefs.ink.palette.length <= 1) return;
      editInk(({ palette }) => ({ palette: palette.filter((_, at) => at !== index) }));
    },
    toggleRecallKind: (kind) => edit(({ recallKinds }) => ({ recallKinds: toggledRecallKinds(recallKinds, kind) })),
  };
});

function applyEdit(prefs: ReadingPreferences, change: Edit): ReadingPreferences {
  return ReadingPreferences.fromRaw({ ...prefs, ...change(prefs) });
}

async function loadPrefs(): Promise<void> {
  const startedIn = generation;
  useReadingPrefsStore.setState({ status: "loading" });
  try {
    const answer = await getPreferencesRepository().getReadingPrefs();
    if (startedIn !== generation) return;
    const stored = ReadingPreferences.fromRaw(answer.prefs);
    const unsaved = takeUnsaved(ALL_BOOKS);
    if (unsaved) {
      earlyEdits.unshift(() => unsaved);
      saver.schedule(persistNow);
    }
    const prefs = earlyEdits.reduce(applyEdit, stored);
    earlyEdits = [];
    useReadingPrefsStore.setState({ prefs, lastSynced: stored, status: "ready" });
    clientLogger.info("[readingPrefs] loaded", {
      fontSize: prefs.fontSize,
      keptLocalEdits: editedFields(stored, prefs),
    });
  } catch (error) {
    if (startedIn !== generation) return;
    clientLogger.report.warn("[readingPrefs] load failed — using defaults", error);
    useReadingPrefsStore.setState({ status: "error" });
  }
}

async function refreshPrefs(): Promise<void> {
  const store = useReadingPrefsStore;
  if (store.getState().status !== "ready") return;
  const { lastSynced } = store.getState();
  try {
    const stored = ReadingPreferences.fromRaw((await getPreferencesRepository().getReadingPrefs()).prefs);
    // Something was saved meanwhile, or another person has signed in.
    if (store.getState().lastSynced !== lastSynced) return;
    const { prefs } = store.getState();
    const merged = mergeEdits(stored, prefs, editedFields(lastSynced, prefs));
    // Setting the same preferences again would lay out the book anew.
    if (editedFields(prefs, merged).length === 0) return;
    store.setState({ prefs: merged, lastSynced: stored });
  } catch (error) {
    clientLogger.warn("[readingPrefs] not refreshed", error);
  }
}

async function persistNow(): Promise<void> {
  const startedIn = generation;
  const store = useReadingPrefsStore;
  if (store.getState().status !== "ready") await store.getState().load();
  if (startedIn !== generation) return;
  if (store.getState().status !== "ready") {
    // The stored preferences can't be read, so they must not be overwritten either.
    saver.retry(persistNow);
    return;
  }
  const { prefs, lastSynced } = store.getState();
  const edited = editedFields(lastSynced, prefs);
  try {
    const saved = ReadingPreferences.fromRaw((await getPreferencesRepository().putReadingPrefs(prefs, edited)).prefs);
    if (startedIn === generation) {
      const { prefs: shown } = store.getState();
      store.setState({ lastSynced: saved, prefs: mergeEdits(saved, shown, editedFields(prefs, shown)) });
    }
    for (const setting of edited) {
      analytics.track(DisplayChange, { setting, scope: "all-books" });
    }
    clientLogger.info("[readingPrefs] saved");
  } catch (error) {
    analytics.track(DisplaySaveFail, { scope: "all-books" });
    clientLogger.report.warn("[readingPrefs] save failed", error);
    if (startedIn === generation) saver.retry(persistNow);
  }
}

onPersonLeaves({ save: saver.flush, forget: resetReadingPrefs });
keepWhenClosing(() => {
  const { prefs, lastSynced, status } = useReadingPrefsStore.getState();
  const edited = status === "ready" ? editedFields(lastSynced, prefs) : [];
  return [{ scope: ALL_BOOKS, prefs, edited }];
});

/** Goes back to the defaults, so that the next person's preferences are loaded afresh. */
function resetReadingPrefs(): void {
  saver.cancel();
  generation += 1;
  earlyEdits = [];
  loading = undefined;
  useReadingPrefsStore.setState(initial);
  clientLogger.info("[readingPrefs] reset on sign-out");
}
