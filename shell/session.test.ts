/*
 * Passes downloads to the shared `defaultSession`, with a `will-download` listener in the
 * program's role, and then looks for the file. The tests share one temporary folder.
 */
import { once } from "node:events";
import { existsSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import type { DownloadItem } from "./DownloadItem.ts";
import type { ShellEvent } from "./ShellEvent.ts";
import { defaultSession } from "./session.ts";

const folder = mkdtempSync(join(tmpdir(), "downloads-"));
afterAll(() => rmSync(folder, { recursive: true }));

// The order matters: the third row needs the file that the first has saved, to use it as a folder.
test.each([
  ["is saved", "notes.csv", "completed"],
  ["finds no folder", join("gone", "notes.csv"), "interrupted"],
  ["finds a file in place of the folder", join("notes.csv", "notes.csv"), "interrupted"],
])("a download that %s is told as that, and whose it is", async (_what, name, told) => {
  const [target, page] = [join(folder, name), {}];
  // The item exists only inside the event, and its `done` must be listened for before saving
  // starts, so the listener sets this.
  let done: Promise<unknown[]> | undefined;
  defaultSession.once("will-download", (_event, item: DownloadItem, from: object) => {
    expect([item.getFilename(), from]).toEqual(["notes.csv", page]);
    item.setSavePath(target);
    done = once(item, "done");
  });
  await defaultSession.download(page, "notes.csv", Buffer.from("Wald"));
  expect((await done)?.[1]).toBe(told);
  // Both sides are "Wald" after a completed download, and `false` after an interrupted one.
  expect(existsSync(target) && readFileSync(target, "utf8")).toBe(told === "completed" && "Wald");
});

test("a download that the program refuses is saved nowhere", async () => {
  const target = join(folder, "refused.csv");
  defaultSession.once("will-download", (event: ShellEvent, item: DownloadItem) => {
    // A path is set in spite of the refusal, so that a save would show up there.
    item.setSavePath(target);
    event.preventDefault();
  });
  await defaultSession.download({}, "other.csv", Buffer.from("Wald"));
  expect(existsSync(target)).toBe(false);
});
