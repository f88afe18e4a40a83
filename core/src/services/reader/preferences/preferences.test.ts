/*
 * Runs the store for all books and the store for the open one against a repository held in
 * variables, and checks the plain functions for sizes and raw values beside them. `stored` and
 * `overrides` stand for the disk, `isReadable` makes reads and saves fail, and `release` and
 * `written` hold a read or a write back, so that a test can act in the midst of it. Time is faked:
 * a save comes 600 ms after the last change and another try after 30 s, unless something asks for
 * it sooner. After each test the personal state is dropped, so no waiting change reaches the next
 * one.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import type { BookOverrides } from "#core/data/backend/records/preferences.ts";
import { setRepositories } from "#core/data/repositories.ts";
import { forgetPersonalState, savePersonalState } from "#core/session/onPersonLeaves.ts";
import { defaultReaderFontSize, fontSizeForLayout, settingsFontSize } from "./fontSizes.ts";
import { INK_PALETTE_MAX, ReadingPreferences } from "./readingPreferences.ts";
import { useBookPrefsStore } from "./useBookPrefsStore.ts";
import { useReadingPrefsStore } from "./useReadingPrefsStore.ts";

/**
 * `stored` starts as this very object. Comparing with `toBe` therefore shows that nothing has been
 * written yet.
 */
const chosen = ReadingPreferences.fromRaw({
  fontSize: 18,
  fontPerLanguage: { fr: "cormorant-garamond" },
  readerTexture: "linen",
});
let stored: ReadingPreferences;
let overrides: Record<string, BookOverrides>;
/**
 * Saves fail as well while this is false; only deleting a book's settings pays no heed to it.
 */
let isReadable: boolean;
/** The fields that were given as changed when a book's settings were saved last. */
let savedOfBook: string[] | undefined;
/** The fields that were given as changed when the settings of all books were saved last. */
let editedOfAll: string[] | undefined;
/**
 * Runs in the midst of saving the settings of all books, before they are stored, so that a test
 * can make a change or let the person leave just then.
 */
let whileSaving: () => void;
/** Saving a book's settings ends when this is resolved. */
let written: Promise<void>;
/**
 * Comes back as the dark paper colour in the answer to a save, as if another computer had set it.
 * It isn't written to `stored`.
 */
let changedElsewhere: string | null = null;
/** Lets a read go on that a test has held back. */
let release: (() => void) | undefined;

async function read<Answer>(answer: () => Answer): Promise<Answer> {
  if (!isReadable) throw new Error("not readable");
  // The answer is taken before the wait, so a read that is held back brings what was stored when
  // it began, however much has changed since.
  const now = answer();
  // A test arms this by setting `release` to a function that does nothing; the read then puts its
  // own resolver there. A test must let the read get this far before it takes `release`, or it
  // calls the empty function.
  if (release) await new Promise<void>((resolve) => (release = resolve));
  return now;
}

beforeEach(() => {
  vi.useFakeTimers();
  for (const level of ["info", "warn"] as const) vi.spyOn(console, level).mockReturnValue();
  [stored, overrides, isReadable, release, whileSaving] = [chosen, {}, true, undefined, () => {}];
  written = Promise.resolve();
  setRepositories({
    preferences: {
      getReadingPrefs: () => read(() => ({ prefs: stored })),
      putReadingPrefs: async (prefs, edited) => {
        editedOfAll = edited;
        whileSaving();
        if (!isReadable) throw new Error("not writable");
        stored = prefs;
        return { prefs: { ...prefs, readerBgColorDark: changedElsewhere } };
      },
      getBookSettings: (id) => read(() => ({ prefs: overrides[id] ?? {}, book: { id, title: id, language: "de" } })),
      putBookSettings: async (id, prefs, edited) => {
        // The wait comes before the look at `isReadable`, so a test can let a save fail that began
        // while all was well.
        await written;
        if (!isReadable) throw new Error("not writable");
        overrides[id] = prefs;
        savedOfBook = edited;
      },
      deleteBookSettings: async (id) => {
        await written;
        delete overrides[id];
      },
    },
  });
});
afterEach(() => {
  // Saves that still wait are dropped while the fake timers are in place, so none runs into the
  // next test.
  forgetPersonalState();
  vi.useRealTimers();
});

test("an edit after a load that failed changes only its own field of what is stored", async () => {
  isReadable = false;
  await useReadingPrefsStore.getState().load();
  expect(useReadingPrefsStore.getState()).toMatchObject({ status: "error", prefs: ReadingPreferences.DEFAULT });
  useReadingPrefsStore.getState().setFontForLanguage("de", "eb-garamond");
  await vi.advanceTimersByTimeAsync(600);
  // The save was due after 600 ms but the stored preferences couldn't be read. Writing the
  // defaults with the one edit would have wiped out the size, the texture and the French font.
  expect(stored).toBe(chosen);

  isReadable = true;
  await vi.advanceTimersByTimeAsync(30_000);
  const fontPerLanguage = { fr: "cormorant-garamond", de: "eb-garamond" };
  // The edit is laid over what the later try reads: French keeps its font and German is added,
  // with size 18 and the linen texture untouched.
  expect(stored).toEqual({ ...chosen, fontPerLanguage });
  expect(useReadingPrefsStore.getState().prefs).toEqual(stored);
});

test("what was loaded for one person never reaches the next", async () => {
  release = () => {};
  const loading = useReadingPrefsStore.getState().load();
  // Advancing by nothing lets the promises run, so the read reaches its wait and `release` holds
  // its resolver.
  await vi.advanceTimersByTimeAsync(0);
  useReadingPrefsStore.getState().setReaderTexture("wove");
  forgetPersonalState();
  expect(useReadingPrefsStore.getState()).toMatchObject({ status: "idle", prefs: ReadingPreferences.DEFAULT });
  const answer = release;
  // With the first resolver put aside, the hold is lifted, so the next person's load goes straight
  // through.
  release = undefined;
  stored = ReadingPreferences.fromRaw({ fontSize: 15 });
  await useReadingPrefsStore.getState().load();
  // The first person's answer, with size 18, comes after the second person's 15 has been loaded,
  // and has to be thrown away.
  answer();
  await loading;
  expect(useReadingPrefsStore.getState()).toMatchObject({ status: "ready", prefs: stored });
});

test("nor is a change that couldn't be saved tried again once its reader has left", async () => {
  const { load, setFontSize } = useReadingPrefsStore.getState();
  await load();
  isReadable = false;
  // The person leaves while the save is under way, and only then does it fail, at the point where
  // another try would be planned.
  whileSaving = forgetPersonalState;
  setFontSize(28);
  // Another try would have come after 600 ms and 30 s, so a minute is long enough to catch it.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(useReadingPrefsStore.getState().status).toBe("idle");
});

test("nor does it matter to the next that nothing could be loaded", async () => {
  const failing = Promise.withResolvers<never>();
  setRepositories({ preferences: { getReadingPrefs: () => failing.promise } as never });
  const loading = useReadingPrefsStore.getState().load();
  forgetPersonalState();
  // The failure arrives when the person has left, so the status has to stay idle and not turn to
  // an error.
  failing.reject(new Error("not readable"));
  await loading;
  expect(useReadingPrefsStore.getState().status).toBe("idle");
});

test("nor does what another computer has changed for them", async () => {
  await useReadingPrefsStore.getState().load();
  stored = ReadingPreferences.fromRaw({ ...stored, readerBgColorLight: "#eeeeee" });
  release = () => {};
  const refreshing = useReadingPrefsStore.getState().refresh();
  forgetPersonalState();
  release();
  await refreshing;
  expect(useReadingPrefsStore.getState().prefs).toEqual(ReadingPreferences.DEFAULT);
});

test("changes are saved together; a wrong value falls back alone", async () => {
  const { load, setFontSize, setReaderTexture, addPaletteColor } = useReadingPrefsStore.getState();
  await load();
  setFontSize(23);
  // This is no texture, so it becomes null when it is stored, while the size set beside it is
  // kept.
  setReaderTexture("../etc");
  expect(addPaletteColor()).toBe("#6f7a54");
  // No time has passed since the changes, so nothing is written until `savePersonalState` asks for
  // it.
  expect(stored).toBe(chosen);
  await savePersonalState();
  expect(stored).toMatchObject({ fontSize: 23, fontSizeIsDefault: false, readerTexture: null });
  // Four colours come with the defaults, and the fifth is the one that was added.
  expect(stored.ink.palette).toHaveLength(5);
});

test("a change that couldn't be saved is saved later, or when its reader leaves; one made meanwhile stays", async () => {
  const { load, setFontSize, setReaderTexture } = useReadingPrefsStore.getState();
  await load();
  // The same failure is made good in two ways: by the try after 30 s, and by the save when the
  // person leaves.
  for (const [fontSize, wait] of [
    [23, () => vi.advanceTimersByTimeAsync(30_000)],
    [28, savePersonalState],
  ] as const) {
    isReadable = false;
    setFontSize(fontSize);
    await vi.advanceTimersByTimeAsync(600);
    isReadable = true;
    await wait();
    expect(stored.fontSize).toBe(fontSize);
  }

  await load();
  // The texture is changed while the size is being written, so it is too late for this save and
  // needs one of its own.
  whileSaving = () => setReaderTexture("wove");
  changedElsewhere = "#1c1a17";
  setFontSize(15);
  await vi.advanceTimersByTimeAsync(600);
  // The second save isn't due before another 600 ms, so the disk still has the old texture.
  expect(stored.readerTexture).toBe("linen");
  // The answer to the save brings the dark colour from elsewhere but also the old texture. The
  // first is taken over; the second must not undo the newer choice.
  expect(useReadingPrefsStore.getState().prefs).toMatchObject({
    readerTexture: "wove",
    readerBgColorDark: changedElsewhere,
  });
  changedElsewhere = null;
  await savePersonalState();
  expect(stored).toMatchObject({ fontSize: 15, readerTexture: "wove" });
});

test("what another computer has changed is taken over, beside what is changed here", async () => {
  const { load, refresh, setFontSize } = useReadingPrefsStore.getState();
  await load();
  setFontSize(23);
  // Another computer changes the size and the texture while 23 still waits here to be saved.
  stored = ReadingPreferences.fromRaw({ ...stored, fontSize: 15, readerTexture: "wove" });
  await refresh();
  expect(useReadingPrefsStore.getState().prefs).toMatchObject({ fontSize: 23, readerTexture: "wove" });
  // When nothing has changed, the record stays the same: a new one would lay out the book anew.
  const { prefs } = useReadingPrefsStore.getState();
  await refresh();
  expect(useReadingPrefsStore.getState().prefs).toBe(prefs);
  await savePersonalState();
  expect(stored).toMatchObject({ fontSize: 23, readerTexture: "wove" });
  // Only the size is given as changed, although the record that is saved also has the texture from
  // elsewhere.
  expect(editedOfAll).toEqual(["fontSize"]);
});

test("a book's change is saved for that book, though another one is opened at once", async () => {
  overrides = { a: { readerTexture: "wove" }, b: { fontSize: 15 } };
  const { load, setFontSize } = useBookPrefsStore.getState();
  // The font size is changed before the book's own settings have arrived.
  const opening = load("a");
  setFontSize(28);
  // Opening b saves the waiting change of a. That change was made before the settings of a were
  // read, so it has to be joined with them and not replace them.
  await Promise.all([opening, load("b")]);
  expect(overrides).toEqual({ a: { readerTexture: "wove", fontSize: 28 }, b: { fontSize: 15 } });
  expect(useBookPrefsStore.getState()).toMatchObject({ bookId: "b", prefs: { fontSize: 15 }, status: "ready" });
});

test("a book that is opened again at once shows what was just changed of it", async () => {
  const { load, setFontSize } = useBookPrefsStore.getState();
  await load("a");
  setFontSize(28);
  // No time passes before this, so the timer can't have saved the change: opening the book has to
  // bring it along.
  await load("a");
  expect(useBookPrefsStore.getState().prefs).toEqual({ fontSize: 28 });
});

test("a choice for one size of window, one theme or one language leaves the others as they were", async () => {
  for (const store of [useReadingPrefsStore, useBookPrefsStore]) {
    await useBookPrefsStore.getState().load("a");
    await useReadingPrefsStore.getState().load();
    const { setPageTurn, setReaderBgColor, setFontForLanguage, removeLanguage } = store.getState();
    setPageTurn("l", "fade");
    // A second choice for another size of window must not drop the first one.
    setPageTurn("m", "none");
    setReaderBgColor("dark", "#1c1a17");
    setReaderBgColor("light", "#fffdf5");
    for (const language of ["de", "it"]) setFontForLanguage(language, "eb-garamond");
    removeLanguage("it");
    expect(store.getState().prefs).toMatchObject({
      pageTurn: { l: "fade", m: "none" },
      readerBgColorDark: "#1c1a17",
      readerBgColorLight: "#fffdf5",
      fontPerLanguage: { de: "eb-garamond" },
    });
    // `toMatchObject` lets further fields pass, so a language that was left behind has to be
    // looked for separately.
    expect(store.getState().prefs.fontPerLanguage).not.toHaveProperty("it");
  }
});

test("the late settings of a book that was left don't show in the next", async () => {
  overrides = { a: { fontSize: 28 }, b: { fontSize: 15 } };
  const { load } = useBookPrefsStore.getState();
  release = () => {};
  const late = load("a");
  await vi.advanceTimersByTimeAsync(0);
  const answer = release;
  release = undefined;
  // The book is loaded again while its first load still hangs, so that late answer belongs to a
  // book that has been opened twice since and left.
  await load("a");
  const loading = load("b");
  // This is checked before the load of b has ended: the title and settings of a have to be gone at
  // once.
  expect(useBookPrefsStore.getState()).toMatchObject({ bookTitle: null, prefs: {}, status: "loading" });
  // `toMatchObject` is content with any object where it is given an empty one, so only this line
  // proves that nothing of a is left.
  expect(useBookPrefsStore.getState().prefs).toEqual({});
  await loading;
  answer();
  await late;
  expect(useBookPrefsStore.getState()).toMatchObject({ bookId: "b", bookTitle: "b", prefs: { fontSize: 15 } });
});

test("a change of a book that couldn't be saved is saved with the next one, or as soon as the stored ones can be read", async () => {
  const { load, setFontSize, setReaderTexture } = useBookPrefsStore.getState();
  await load("a");
  isReadable = false;
  setFontSize(28);
  await vi.advanceTimersByTimeAsync(600);
  isReadable = true;
  // The new change takes the place of the try that was planned for the failed one, so it has to
  // carry the size along.
  setReaderTexture("laid");
  await vi.advanceTimersByTimeAsync(600);
  // Both fields are given as changed, the one that failed before and the new one.
  expect([overrides, savedOfBook]).toEqual([
    { a: { fontSize: 28, readerTexture: "laid" } },
    ["fontSize", "readerTexture"],
  ]);

  isReadable = false;
  await load("a");
  expect(useBookPrefsStore.getState().status).toBe("error");
  setFontSize(15);
  await vi.advanceTimersByTimeAsync(600);
  isReadable = true;
  await vi.advanceTimersByTimeAsync(30_000);
  // The later try reads the stored settings first, so the texture survives although the load had
  // failed and the store didn't know it.
  expect(overrides).toEqual({ a: { fontSize: 15, readerTexture: "laid" } });
  // Reading them for the save also ends the error, without the book being opened again.
  expect(useBookPrefsStore.getState()).toMatchObject({ status: "ready", prefs: overrides.a });

  // The last change before another book is opened may also be one that couldn't be saved yet.
  isReadable = false;
  setFontSize(20);
  await vi.advanceTimersByTimeAsync(600);
  isReadable = true;
  // The size waits for its 30 s here. Opening b must not let it fall, so it is saved on the way.
  await load("b");
  expect(overrides.a).toEqual({ fontSize: 20, readerTexture: "laid" });
});

test("a book that was left and can't be saved keeps no other one from being saved", async () => {
  const { load, setFontSize } = useBookPrefsStore.getState();
  await load("a");
  const writing = Promise.withResolvers<void>();
  written = writing.promise;
  setFontSize(28);
  await vi.advanceTimersByTimeAsync(600);
  const opening = load("b");
  // The change of b is made while the save of a still hangs.
  setFontSize(15);
  isReadable = false;
  // The write of a began in good order but fails now, since `isReadable` is looked at only after
  // the wait.
  writing.resolve();
  await vi.advanceTimersByTimeAsync(0);
  isReadable = true;
  await opening;
  await vi.advanceTimersByTimeAsync(600);
  // The failure of a neither blocks the save of b nor loses the 28.
  expect(overrides).toEqual({ a: { fontSize: 28 }, b: { fontSize: 15 } });
});

test("what can't be saved of a book that is left is saved later, and shown if it is opened again before", async () => {
  overrides = { a: { readerTexture: "wove" }, b: { fontSize: 30 } };
  // Each write and each deletion fails until `written` is replaced; reads go on as usual.
  written = Promise.reject(new Error("disk full"));
  const { load, setFontSize, clear } = useBookPrefsStore.getState();
  await load("a");
  setFontSize(28);
  await load("b");
  // Clearing b fails too, so there are now two books with something outstanding.
  await clear();
  await load("a");
  // On disk a has only its texture; the size comes from the change that is still unsaved.
  expect(useBookPrefsStore.getState().prefs).toEqual({ readerTexture: "wove", fontSize: 28 });
  await load("c");
  // Opening another book doesn't wait for a save that hangs.
  written = new Promise(() => {});
  await load("d");
  written = Promise.resolve();
  await vi.advanceTimersByTimeAsync(30_000);
  // The clearing of b was made up for as well: its size 30 is gone from the disk.
  expect(overrides).toEqual({ a: { readerTexture: "wove", fontSize: 28 } });
});

test("what one person changed of a book is neither shown to the next nor saved as theirs", async () => {
  const { load, setFontSize } = useBookPrefsStore.getState();
  await load("a");
  setFontSize(28);
  forgetPersonalState();
  // Long enough for a save and for another try, had either outlived the person.
  await vi.advanceTimersByTimeAsync(30_000);
  // The next person has no book open.
  setFontSize(15);
  // With no book open, a size that is set is neither shown nor saved.
  expect([overrides, useBookPrefsStore.getState().prefs]).toEqual([{}, {}]);

  // A change isn't saved either when its person leaves during the save.
  isReadable = false;
  // This load fails, so the later save has to read the stored settings first. That is the moment
  // in which `release` holds it back.
  await load("a");
  setFontSize(28);
  isReadable = true;
  release = () => {};
  await vi.advanceTimersByTimeAsync(600);
  // The save is still waiting for its read. When that goes on, it must find that its person has
  // left and write nothing.
  forgetPersonalState();
  release();
  await vi.advanceTimersByTimeAsync(600);
  expect(overrides).toEqual({});
});

test("what an earlier window left is kept until it can be saved, and gives way to a newer change", async () => {
  const { storage } = installMemoryPlatform();
  // What is left of each book is kept under its id, and that for all books under `all-books`.
  const left = { "all-books": { fontSize: 25, readerTexture: "laid" }, a: { fontSize: 28, readerTexture: "wove" } };
  storage.set("corvane-unsaved-display", JSON.stringify(left));
  const load = () => Promise.all([useReadingPrefsStore.getState().load(), useBookPrefsStore.getState().load("a")]);
  isReadable = false;
  // Nothing can be read yet, so what was left has to stay in storage for the next attempt.
  await load();
  forgetPersonalState();

  isReadable = true;
  const loading = load();
  // The new size is set while both loads are under way, so it has to win over 25 and 28, which
  // come from an earlier window, while the textures are still taken from there.
  for (const store of [useReadingPrefsStore, useBookPrefsStore]) store.getState().setFontSize(15);
  await loading;
  await vi.advanceTimersByTimeAsync(600);
  expect(stored).toMatchObject({ fontSize: 15, readerTexture: "laid" });
  expect(overrides).toEqual({ a: { fontSize: 15, readerTexture: "wove" } });
  expect(savedOfBook?.toSorted()).toEqual(["fontSize", "readerTexture"]);
  // Once saved, the changes are gone from storage, or they would come back at the next start.
  expect([...storage.values()].join()).not.toContain("fontSize");
});

test("a cleared book follows the global preferences at once, and what it had does not come back", async () => {
  overrides = { a: { fontSize: 28 } };
  const { load, setFontSize, setReaderTexture, clear } = useBookPrefsStore.getState();
  await load("a");
  setFontSize(30);
  const clearing = clear();
  // Seen before the deletion has ended: the waiting size of 30 is dropped along with the stored
  // 28.
  expect(useBookPrefsStore.getState().prefs).toEqual({});
  await clearing;
  expect(overrides).toEqual({});
  setReaderTexture("laid");
  await savePersonalState();
  // Only the texture is saved. A change after clearing starts from nothing and brings back neither
  // size.
  expect(overrides).toEqual({ a: { readerTexture: "laid" } });

  // The settings can be cleared while they are still being read.
  release = () => {};
  const loading = load("a");
  await vi.advanceTimersByTimeAsync(0);
  await clear();
  release();
  // The answer was taken before the clearing and still has the texture `laid`, so it has to be
  // ignored.
  await loading;
  expect(useBookPrefsStore.getState().prefs).toEqual({});
});

// Only the fields named on the right are compared. A size of 40 is beyond the limit of 32 and
// becomes 20, not 32, but still counts as chosen. Kinds of recall get a fixed order and lose
// unknown ones, yet an empty list stays empty. Paper may be given as `#FFF`, whereas a pen needs
// six digits and is put into lower case.
test.each<[object | undefined, Partial<ReadingPreferences>]>([
  [undefined, { fontSize: 20, fontSizeIsDefault: true, pageTurn: { l: "none", m: "slide", s: "slide" } }],
  [{ fontSize: 40 }, { fontSize: 20, fontSizeIsDefault: false }],
  [
    { fontSize: 18, fontSizeIsDefault: true },
    { fontSize: 18, fontSizeIsDefault: true },
  ],
  [{ recallKinds: ["vocab", "circle", "?"] }, { recallKinds: ["circle", "vocab"] }],
  [{ recallKinds: [] }, { recallKinds: [] }],
  [
    { readerBgColorLight: "#FFF", readerBgColorDark: "red" },
    { readerBgColorLight: "#FFF", readerBgColorDark: null },
  ],
  [
    { ink: { pen: "#ABCDEF", highlighter: "#fff", palette: ["?"] } },
    {
      ink: {
        tool: "pen",
        pen: "#abcdef",
        highlighter: "#e8c547",
        palette: ["#302c28", "#c0392b", "#002fa7", "#e8c547"],
      },
    },
  ],
])("%j is made safe", (raw, expected) => {
  expect(ReadingPreferences.fromRaw(raw)).toMatchObject(expected);
});

test("a pen in a colour that is none has its own again", () => {
  const { pen, highlighter } = ReadingPreferences.DEFAULT.ink;
  // Neither a word nor a number is taken as a colour, and each pen falls back by itself.
  expect(ReadingPreferences.fromRaw({ ink: { pen: "red", highlighter: 3 } }).ink).toMatchObject({ pen, highlighter });
});

test("a book's preferences lie over the global ones, an empty choice too; without a font it has that of all books", () => {
  const book: BookOverrides = {
    fontSize: 28,
    fontPerLanguage: {},
    readerTexture: null,
    readerBgColorLight: "#fffdf5",
    readerBgColorDark: "#1c1a17",
    recallKinds: [],
    pageTurn: { l: "fade", m: "?" as never },
  };
  // A null texture hides the linen one, but an empty list of fonts leaves the French one in place.
  // Page turns are joined by size of window, and the unknown one for `m` falls back to `slide`.
  // The size 28 also ends the mark of a default.
  expect(ReadingPreferences.compose({ ...chosen, fontSizeIsDefault: true }, book)).toEqual({
    ...chosen,
    fontSize: 28,
    fontSizeIsDefault: false,
    readerTexture: null,
    readerBgColorLight: "#fffdf5",
    readerBgColorDark: "#1c1a17",
    recallKinds: [],
    pageTurn: { l: "fade", m: "slide", s: "slide" },
  });
});

// 17 lies halfway between the desktop steps 16 and 18, so it becomes 16.5, halfway between 16 and
// 17. Beyond the last step the slope of 2/3 goes on: 19 + (32 - 20) * 2/3 = 27.
test.each([
  [12, 12],
  [17, 16.5],
  [18, 17],
  [23, 21],
  [32, 27],
])("desktop size %d is %d on the compact layout", (desktop, compact) => {
  expect([false, true].map((isCompact) => fontSizeForLayout(desktop, isCompact))).toEqual([desktop, compact]);
});

test("who has chosen no size reads in that of the window, and the settings show a step of their own scale", () => {
  expect([false, true].map(defaultReaderFontSize)).toEqual([20, 17]);
  // The compact settings show 18, the middle step of the desktop scale, which is drawn as 17, the
  // compact default.
  expect([false, true].map((compact) => settingsFontSize(28, true, compact))).toEqual([20, 18]);
  expect(settingsFontSize(28, false, true)).toBe(28);
});

test("each pen keeps its colour, and a book that leaves out one kind of recall has the others", async () => {
  const { setInkColor, setInkTool } = useReadingPrefsStore.getState();
  setInkColor("#123456");
  setInkTool("highlighter");
  // A colour goes to the tool in hand, so this one leaves the pen's `#123456` alone.
  setInkColor("#abcdef");
  const { ink } = useReadingPrefsStore.getState().prefs;
  expect(ink).toMatchObject({ tool: "highlighter", pen: "#123456", highlighter: "#abcdef" });
  await useBookPrefsStore.getState().load("a");
  useBookPrefsStore.getState().toggleRecallKind("vocab");
  // The book had no choice of its own, so the toggle starts from the kinds for all books and keeps
  // the whole remaining list.
  expect(useBookPrefsStore.getState().prefs.recallKinds).toEqual(["circle", "highlight"]);
});

test("the palette of the pens has room for some colours, and always keeps one", () => {
  const palette = () => useReadingPrefsStore.getState().prefs.ink.palette;
  const { addPaletteColor, editPaletteColor, removePaletteColor } = useReadingPrefsStore.getState();
  // This ends only if each call adds a colour as long as there is room.
  while (palette().length < INK_PALETTE_MAX) addPaletteColor();
  expect(new Set(palette()).size).toBe(INK_PALETTE_MAX);
  expect(addPaletteColor()).toBeNull();
  // Colours that come from another computer are limited as well.
  expect(ReadingPreferences.fromRaw({ ink: { palette: [...palette(), "#123456"] } }).ink.palette).toEqual(palette());
  const [first, , ...others] = palette();
  editPaletteColor(1, "#123456");
  expect(palette()).toEqual([first, "#123456", ...others]);
  // This runs once more than there are colours, so the last calls meet a palette of one and must
  // leave it.
  for (let times = 0; times <= INK_PALETTE_MAX; times += 1) removePaletteColor(0);
  expect(palette()).toHaveLength(1);
});

test("a size that was chosen doesn't follow the default any more", async () => {
  stored = ReadingPreferences.DEFAULT;
  await useReadingPrefsStore.getState().load();
  useReadingPrefsStore.getState().setFontSize(23);
  await savePersonalState();
  // The mark of a default has to go with the choice, since `settingsFontSize` ignores the size
  // while it is set.
  expect(stored).toMatchObject({ fontSize: 23, fontSizeIsDefault: false });
});
