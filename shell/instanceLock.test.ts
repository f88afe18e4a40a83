/*
 * Plays several starts within one process, which works because SQLite refuses a second exclusive
 * transaction even to another connection of the same process. A refused start leaves a file in
 * `launches` that the lock's holder picks up later, so the tests poll for what is heard.
 */
import { mkdirSync, mkdtempSync, readdirSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { type Launch, takeInstanceLock } from "./instanceLock.ts";

test("only the first start on a folder runs, and hears once of each later one", async () => {
  const folder = mkdtempSync(join(tmpdir(), "instance-"));
  const heard: string[] = [];
  // These are left from a start that nobody heard, and from one that a power cut has ended.
  mkdirSync(join(folder, "launches"));
  writeFileSync(join(folder, "launches", "1.json"), JSON.stringify({ argv: ["old"], workingDirectory: folder }));
  writeFileSync(join(folder, "launches", "2.json"), "{");
  // This one is still being written.
  writeFileSync(join(folder, "launches", "3"), "{");
  const start = (name: string) => {
    const launch: Launch = { argv: [name], workingDirectory: folder };
    return takeInstanceLock(folder, launch, ({ argv }) => heard.push(`${name} hears ${argv}`));
  };
  expect(start("first")).toBe(true);
  // The first start has removed both `.json` files, readable or not, without telling its listener.
  // `3` lacks that ending and stays.
  expect(readdirSync(join(folder, "launches"))).toEqual(["3"]);
  expect(start("second")).toBe(false);
  await expect.poll(() => heard).toEqual(["first hears second"]);
  // Two starts come at the same time.
  vi.useFakeTimers({ toFake: ["Date"] });
  // A launch file is named after process id and time, and the id is the same here. Times 0 and 1
  // keep `fourth` from overwriting `third`.
  for (const [at, later] of ["third", "fourth"].entries()) {
    vi.setSystemTime(at);
    expect(start(later)).toBe(false);
  }
  vi.useRealTimers();
  await expect.poll(() => heard.slice(1).sort()).toEqual(["first hears fourth", "first hears third"]);
});

test("a lock that can't be read is no sign of another start, which this one would leave everything to", () => {
  const folder = mkdtempSync(join(tmpdir(), "instance-"));
  // SQLite's error for this isn't `SQLITE_BUSY`, so it is thrown on instead of becoming `false`.
  writeFileSync(join(folder, "instance.lock"), "no database ".repeat(100));
  expect(() => takeInstanceLock(folder, { argv: [], workingDirectory: folder }, () => {})).toThrow("not a database");
});
