/*
 * Runs the check as a program on a copy of the catalogs in which one German text has been emptied,
 * and looks at its exit status and output for all languages, for one without a fault and for an
 * unknown one.
 */
import { spawnSync } from "node:child_process";
import { cpSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";

const PROJECT = join(import.meta.dirname, "..", "..");

test("the check ends with a failure when a language has a fault, and names it", () => {
  const copy = mkdtempSync(join(tmpdir(), "catalogs-"));
  onTestFinished(() => rmSync(copy, { recursive: true }));
  // `package.json` has to come along, because Node resolves the `#core` imports through it.
  for (const path of ["package.json", "locales", "core/src/services/base/locale"]) {
    cpSync(join(PROJECT, path), join(copy, path), { recursive: true });
  }
  const check = (...languages: string[]) => {
    const args = ["locales/check/checkCatalogs.ts", ...languages];
    const { status, stdout, stderr } = spawnSync(process.execPath, args, { cwd: copy, encoding: "utf8" });
    return [status, stdout + stderr];
  };
  const german = join(copy, "locales", "main", "de.ts");
  // Only the first match is replaced, which gives the single fault expected below.
  writeFileSync(german, readFileSync(german, "utf8").replace('"Speichern"', '""'));
  expect(check()).toEqual([1, expect.stringMatching(/^de {2}.*: no text\n\n1 fault in the catalogs/)]);
  // The German fault is still there, but only French is checked.
  expect(check("fr")).toEqual([0, expect.stringContaining("without a fault")]);
  expect(check("xx")).toEqual([2, expect.stringContaining("No language of the UI: xx")]);
});
