/*
 * Checks how taken file names are numbered, against real files and one path that is only held.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { freePath } from "./freePath.ts";

const dir = mkdtempSync(join(tmpdir(), "corvane-downloads-"));
for (const name of ["card.png", "card (1).png", "notes", "archive.tar.gz", ".profile"]) {
  writeFileSync(join(dir, name), "");
}
afterAll(() => rmSync(dir, { recursive: true }));

// "card (1).png" exists too, so counting goes on to 2. Only the last dot starts an extension, and
// a leading dot starts none, so ".profile" gets its number at the end.
test.each([
  ["new.png", "new.png"],
  ["card.png", "card (2).png"],
  ["notes", "notes (1)"],
  ["archive.tar.gz", "archive.tar (1).gz"],
  [".profile", ".profile (1)"],
  ["running.png", "running (1).png"],
])("%s is saved as %s", (name, free) => {
  expect(freePath(dir, name, new Set([join(dir, "running.png")]))).toBe(join(dir, free));
});
