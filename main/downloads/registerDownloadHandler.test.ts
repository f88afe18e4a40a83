import { EventEmitter } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { registerDownloadHandler } from "./registerDownloadHandler.ts";

const shell = vi.hoisted(() => ({
  downloads: "",
  listeners: new Map<string, (event: object, item: object) => void>(),
}));
vi.mock("electron", () => ({
  app: { getPath: () => shell.downloads },
  session: { defaultSession: { on: (name: string, listener: () => void) => shell.listeners.set(name, listener) } },
}));
vi.mock("../log/mainLogger.ts", () => ({ mainLogger: { info() {} } }));

test("files that are downloaded together get names of their own, inside the folder", () => {
  shell.downloads = mkdtempSync(join(tmpdir(), "downloads-"));
  onTestFinished(() => rmSync(shell.downloads, { recursive: true }));
  registerDownloadHandler();
  const download = (name: string) => {
    const item = Object.assign(new EventEmitter(), { getFilename: () => name, setSavePath: vi.fn() });
    shell.listeners.get("will-download")!({}, item);
    return { item, path: item.setSavePath.mock.lastCall?.[0] };
  };
  const inFolder = (name: string) => join(shell.downloads, name);
  const first = download("words.csv");
  expect([first.path, download("words.csv").path]).toEqual([inFolder("words.csv"), inFolder("words (1).csv")]);
  first.item.emit("done", {}, "cancelled");
  expect(download("../words.csv").path).toBe(inFolder("words.csv"));
});
