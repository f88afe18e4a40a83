import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { type Launch, takeInstanceLock } from "./instanceLock.ts";

test("only the first start on a folder runs, and hears once of each later one", async () => {
  const folder = mkdtempSync(join(tmpdir(), "instance-"));
  const heard: string[] = [];
  const start = (name: string) => {
    const launch: Launch = { argv: [name], workingDirectory: folder };
    return takeInstanceLock(folder, launch, ({ argv }) => heard.push(`${name} hears ${argv}`));
  };
  expect(start("first")).toBe(true);
  for (const later of ["second", "third"]) {
    expect(start(later)).toBe(false);
    await expect.poll(() => heard.at(-1)).toBe(`first hears ${later}`);
  }
  expect(heard).toEqual(["first hears second", "first hears third"]);
});
