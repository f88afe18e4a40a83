import { EventEmitter, once } from "node:events";
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { rename } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import type { DevTools } from "./browser/DevTools.ts";
import type { DownloadItem } from "./DownloadItem.ts";
import type { ShellEvent } from "./ShellEvent.ts";
import { defaultSession } from "./session.ts";

vi.mock("node:fs/promises", async (original) => {
  const files = await original<typeof import("node:fs/promises")>();
  return { ...files, rename: vi.fn(files.rename) };
});

const folder = mkdtempSync(join(tmpdir(), "downloads-"));
afterAll(() => rmSync(folder, { recursive: true }));

test.each([
  ["arrives", "completed", "notes.csv", false, "completed"],
  ["arrives on another disk", "completed", "stick.csv", true, "completed"],
  ["finds no folder", "completed", join("gone", "notes.csv"), false, "interrupted"],
  ["is cancelled", "canceled", "half.csv", false, "cancelled"],
])("a download that %s is told as that", async (_what, state, name, isFar, told) => {
  const browser = Object.assign(new EventEmitter(), { tell: vi.fn() });
  const arrived = join(folder, "guid");
  const target = join(folder, name);
  defaultSession.watchDownloads(browser as unknown as DevTools, folder);
  if (isFar) vi.mocked(rename).mockRejectedValueOnce(Object.assign(new Error("EXDEV"), { code: "EXDEV" }));
  let done: Promise<unknown[]> | undefined;
  defaultSession.once("will-download", (_event, item: DownloadItem) => {
    item.setSavePath(target);
    done = once(item, "done");
  });
  browser.emit("Browser.downloadWillBegin", { guid: "guid", suggestedFilename: "notes.csv" });
  writeFileSync(arrived, "Wald");
  browser.emit("Browser.downloadProgress", { guid: "guid", state: "inProgress" });
  browser.emit("Browser.downloadProgress", { guid: "guid", state });
  expect((await done)?.[1]).toBe(told);
  expect(existsSync(target) && readFileSync(target, "utf8")).toBe(told === "completed" && "Wald");
  // The browser removes cancelled files itself.
  expect(existsSync(arrived)).toBe(state === "canceled");
});

test("a download that the program refuses is stopped", () => {
  const browser = Object.assign(new EventEmitter(), { tell: vi.fn() });
  defaultSession.watchDownloads(browser as unknown as DevTools, folder);
  defaultSession.once("will-download", (event: ShellEvent) => event.preventDefault());
  browser.emit("Browser.downloadWillBegin", { guid: "refused", suggestedFilename: "other.csv" });
  expect(browser.tell).toHaveBeenLastCalledWith("Browser.cancelDownload", { guid: "refused" });
});
