import { readFileSync } from "node:fs";
import { glob } from "node:fs/promises";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import type { Book } from "#core/data/backend/records/books.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { erasePersonalState, forgetPersonalState, onPersonLeaves, savePersonalState } from "./onPersonLeaves.ts";

const ROOT = join(import.meta.dirname, "../../../..");

/** Stores that hold nothing of whoever is signed in. */
const IMPERSONAL = [
  // These settings are kept by book, and nobody else gets to see a person's books.
  "useBookVoiceStore",
  // This store says who the person is.
  "useAuthStore",
  // The language belongs to this computer, also before anybody signs in.
  "useLocaleStore",
  // This is an account that nobody is signed in to yet.
  "usePendingVerificationStore",
  // Voices belong to this computer.
  "useTtsSettingsStore",
  "useVoiceInstallStore",
  "useDamagedVoicesStore",
  // This is about the program's own version.
  "useUpdaterStore",
  // These are dropped with the reader's screen.
  "useListeningStore",
  "useReaderTurnStore",
];

test("every store says what a change of person means to it", async () => {
  const silent: string[] = [];
  for await (const path of glob("{core/src/services,screens,src}/**/use*Store.ts", { cwd: ROOT })) {
    const name = path.replace(/^.*\/|\.ts$/g, "");
    const isTold = readFileSync(join(ROOT, path), "utf8").includes("onPersonLeaves({");
    if (!isTold && !IMPERSONAL.includes(name)) silent.push(name);
  }
  expect(silent).toEqual([]);
});

test("the next person finds no book open, and the reader's theme as it was", () => {
  useReaderStore.getState().setBook({ id: "anna's", content: "Anna's text" } as Book);
  useReaderStore.setState({ theme: "dark", searchOpen: true, searchQuery: "Anna", activePanel: "notes" });
  forgetPersonalState();
  expect(useReaderStore.getState()).toMatchObject({
    book: null,
    rawContent: "",
    theme: "dark",
    searchOpen: false,
    searchQuery: "",
    activePanel: "none",
  });
});

test("a store that fails keeps no other from saving, forgetting or erasing", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  const done: string[] = [];
  const fails = () => {
    throw new Error("broken");
  };
  onPersonLeaves({ keep: fails, save: fails, forget: fails, erase: fails });
  onPersonLeaves({
    keep: () => done.push("kept"),
    save: async () => done.push("saved"),
    forget: () => done.push("forgotten"),
    erase: async () => done.push("erased"),
  });
  // A screen that has closed is no longer called.
  onPersonLeaves({ save: async () => done.push("closed") })();
  const isSaved = savePersonalState();
  expect(done).toEqual(["kept", "saved"]);
  await isSaved;
  await erasePersonalState();
  forgetPersonalState();
  expect(done).toEqual(["kept", "saved", "forgotten", "erased", "kept", "forgotten"]);
});

test("what can't be saved is forgotten all the same: the next person must not see it", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  const forget = vi.fn();
  const stop = onPersonLeaves({ save: () => Promise.reject(new Error("full disk")), forget });
  await savePersonalState();
  stop();
  expect(forget).toHaveBeenCalledOnce();
});
