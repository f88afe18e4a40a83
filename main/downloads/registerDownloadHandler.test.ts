/*
 * Plays downloads through the registered listener without a browser. The mocked session keeps the
 * listener, a helper hands it a fake item and returns the path it chose, and the test ends the
 * download by emitting "done" itself. No file is ever written, so only the handler's own record of
 * running downloads can keep two names apart.
 */
import { EventEmitter } from "node:events";
import { existsSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { registerDownloadHandler } from "./registerDownloadHandler.ts";

const shell = vi.hoisted(() => ({
  downloads: "",
  listeners: new Map<string, (event: object, item: object, page: object) => void>(),
}));
vi.mock("electron", () => ({
  app: { getPath: () => shell.downloads },
  session: { defaultSession: { on: (name: string, listener: () => void) => shell.listeners.set(name, listener) } },
}));
vi.mock("../log/mainLogger.ts", () => ({ mainLogger: { info() {} } }));

const page = { send: vi.fn() };

function download(name: string) {
  const item = Object.assign(new EventEmitter(), { getFilename: () => name, setSavePath: vi.fn() });
  shell.listeners.get("will-download")!({}, item, page);
  // The listener sets the path before it returns, so it can be read at once.
  return { item, path: item.setSavePath.mock.lastCall?.[0] };
}

beforeEach(() => {
  shell.downloads = mkdtempSync(join(tmpdir(), "downloads-"));
  onTestFinished(() => rmSync(shell.downloads, { recursive: true, force: true }));
  registerDownloadHandler();
});

test("files that are downloaded together get names of their own, inside the folder", () => {
  const inFolder = (name: string) => join(shell.downloads, name);
  const first = download("words.csv");
  expect([first.path, download("words.csv").path]).toEqual([inFolder("words.csv"), inFolder("words (1).csv")]);
  // Ending a download frees its name, even though it was cancelled. "words.csv" can therefore be
  // given out again below, while "words (1).csv" is still held.
  first.item.emit("done", {}, "cancelled");
  expect(download("../words.csv").path).toBe(inFolder("words.csv"));
});

test("a missing folder is made, and the page learns of each file whether it was saved, and where", () => {
  rmSync(shell.downloads, { recursive: true });
  const { item, path } = download("card.png");
  expect(existsSync(shell.downloads)).toBe(true);
  item.emit("done", {}, "completed");
  rmSync(shell.downloads, { recursive: true });
  // A file in this place makes creating the folder fail. The handler carries on, and the
  // download's end tells the page.
  writeFileSync(shell.downloads, "a file where the folder should be");
  download("card.png").item.emit("done", {}, "interrupted");
  // Both downloads have the same path, since the first gave its name back when it ended. The
  // cancelled one in the test before sent nothing.
  expect(page.send.mock.calls).toEqual([true, false].map((isSaved) => ["downloads:done", { path, isSaved }]));
});
