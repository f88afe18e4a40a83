// @vitest-environment happy-dom
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { DownloadsBridge } from "#bridge/CorvaneBridge.ts";
import { getApiOrigin } from "#core/base/registry/apiOrigin.ts";
import { getCoverService } from "#core/base/registry/coverService.ts";
import { defaultFontId, findFont } from "#core/base/registry/fontLookup.ts";
import { requireHostLlmTransport } from "#core/base/registry/hostLlmTransport.ts";
import { platform } from "#core/base/registry/platform.ts";
import { sessionProvider } from "#core/base/registry/sessionProvider.ts";
import { getSource } from "#core/base/registry/source.ts";
import { inObjectStore } from "#core/base/storage/inObjectStore.ts";
import { installMemoryObjectStore } from "#core/base/storage/testing/memoryObjectStore.ts";
import { cleanAfterBook } from "#core/data/books/onBookRemoved.ts";
import { getOutboxProcessor } from "#core/data/outbox/OutboxProcessor.ts";
import { getBooksRepository } from "#core/data/repositories.ts";
import { getSqliteHost } from "#core/data/sqlite/SqliteHost.ts";
import { installMemoryDatabase, type MemoryDatabase } from "#core/data/sqlite/testing/memoryBridge.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { erasePersonalState } from "#core/session/onPersonLeaves.ts";
import { createOcrEngine } from "#core/text/ocr/ocrEngine.ts";
import { isProviderRegistered } from "#core/text/search/storageProviders.ts";
import { getSqliteSentenceStore } from "#core/text/storage/SqliteSentenceStore.ts";
import { entryPage } from "#main/app-scheme/entryPage.ts";
import { SESSION_TOKEN_KEY } from "./adapters/desktopSessionProvider.ts";
import { readBackendOrigin } from "./backendOrigin.ts";

const done = vi.hoisted(() => [] as string[]);
vi.mock("#core/speech/generation/deleteAudiobook.ts", () => ({
  deleteBookAudiobooks: async (bookId: string) => done.push(`voice of ${bookId} deleted`),
}));
vi.mock("#core/speech/rows/removeLeftovers.ts", () => ({
  removeLeftovers: async () => done.push("leftovers removed"),
}));
getSqliteSentenceStore().deleteUnused = async () => void done.push("pages deleted");
getOutboxProcessor().trigger = () => void done.push("writes sent");

let memory: MemoryDatabase;
let onDownload: Parameters<DownloadsBridge["onDone"]>[0];
const tracked: unknown[] = [];

beforeAll(async () => {
  memory = installMemoryDatabase();
  const downloads: DownloadsBridge = {
    onDone(callback) {
      onDownload = callback;
      return () => {};
    },
  };
  Object.assign((globalThis as { corvane?: object }).corvane!, { downloads });
  document.head.innerHTML = '<meta name="corvane-backend-origin" content="https://books.test">';
  localStorage.setItem("corvane-translation-config", "sealed keys");
  localStorage.setItem(SESSION_TOKEN_KEY, "Ida's");
  installMemoryObjectStore();
  vi.stubGlobal("fetch", async () => new Response());
  for (const name of [
    "ANALYTICS_HOST",
    "ANALYTICS_SITE_ID",
    "ANALYTICS_INTEGRITY",
    "COVER_SEARCH_HOST",
    "COVER_PICTURE_HOST",
  ]) {
    vi.stubEnv(`VITE_${name}`, "https://build.test");
  }
  window.umami = { track: (name) => void tracked.push(name), identify() {} };
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const { localeReady } = await import("./boot.ts");
  vi.advanceTimersByTime(10_000);
  vi.useRealTimers();
  await localeReady;
});
afterAll(() => memory.close());

test("the core finds everything that it needs of its host", async () => {
  expect([getApiOrigin(), getSource(), platform.installed]).toEqual(["https://books.test", "desktop", true]);
  expect(sessionProvider.authorization()).toBe("Bearer Ida's");
  expect(getBooksRepository().remove).toBeDefined();
  expect(findFont(defaultFontId())?.displayName).toBe("EB Garamond");
  expect(getCoverService()).toEqual({
    search: "https://build.test/search.json",
    pictures: "https://build.test/b/id",
  });
  for (const provider of ["sentenceStore", "searchService", "dictCache"] as const) {
    expect(isProviderRegistered(provider)).toBe(true);
  }
  expect(requireHostLlmTransport()).toBeDefined();
  expect((await createOcrEngine()).dispose).toBeDefined();
  // The storage is copied, since a full disk would otherwise sign the reader out.
  await expect.poll(() => localStorage.getItem("corvane-storage-copied")).toBe("1");
  platform.storage.set("locale", "de");
  const copy = { database: "corvane-storage", store: "copy" };
  await expect.poll(() => inObjectStore(copy, "readonly", (store) => store.get("locale"))).toBe("de");
  useReaderStore.setState({ activePanel: "notes" });
  expect(tracked).toEqual(expect.arrayContaining(["app-open", "panel-view"]));
});

test("a build without a backend says so, and one whose backend is the page's own doesn't", () => {
  const originIn = (html: string) => readBackendOrigin(new DOMParser().parseFromString(html, "text/html"));
  const setting = '<meta name="corvane-backend-origin" content="" />';
  expect(originIn(entryPage(setting, ""))).toBe("");
  expect(() => originIn(entryPage(setting, undefined))).toThrow("CORVANE_BACKEND_ORIGIN is not set");
});

test("a start sends what waits, and removes what an earlier one has left", async () => {
  await expect.poll(() => done.toSorted()).toEqual(["leftovers removed", "writes sent"]);
});

test("whoever signs out takes their keys along, and a deleted book its pages and its voice", async () => {
  await erasePersonalState();
  expect(localStorage.getItem("corvane-translation-config")).toBeNull();
  cleanAfterBook("local_1");
  await expect.poll(() => done).toEqual(expect.arrayContaining(["pages deleted", "voice of local_1 deleted"]));
});

test("whoever saves a file learns where it is, or that it isn't there", () => {
  const said = [true, false].map((isSaved) => {
    onDownload({ path: "/home/ida/Downloads/card.png", isSaved });
    const { toastMessage, toastTone } = useReaderStore.getState();
    return [toastMessage, toastTone];
  });
  expect(said).toEqual([
    ["Saved\n/home/ida/Downloads/card.png", "plain"],
    ["Failed to save\n/home/ida/Downloads/card.png", "error"],
  ]);
});

test("a reader whose database can't be opened is told", async () => {
  memory.close();
  memory = installMemoryDatabase("/dev/null/none.db");
  await expect(getSqliteHost()).rejects.toThrow();
  await expect.poll(() => useReaderStore.getState().toastAction).toBe("reload");
});
