/*
 * Writes looks into a profile folder and reads them back, first in parts, then from damaged files.
 */
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { lastLook, rememberLook } from "./lastLook.ts";

test("place and colour are kept side by side, and a damaged file only costs them", () => {
  const profile = mkdtempSync(join(tmpdir(), "look-"));
  onTestFinished(() => rmSync(profile, { recursive: true }));
  expect(lastLook(profile)).toEqual({});
  rememberLook(profile, { place: [320, 180] });
  // This names no place, so the stored one has to survive the merge.
  rememberLook(profile, { ground: [20, 38, 61] });
  expect(lastLook(profile)).toEqual({ place: [320, 180], ground: [20, 38, 61] });

  // The first and the last fail to parse, while "null" parses and becomes {} when spread.
  for (const damaged of ["", "null", '{"place":[3']) {
    for (const name of readdirSync(profile)) writeFileSync(join(profile, name), damaged);
    expect(lastLook(profile)).toEqual({});
  }
});
