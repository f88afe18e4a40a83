import { createHash } from "node:crypto";
import { mkdtempSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { downloadFile } from "./downloadFile.ts";

const md5 = createHash("md5").update("a voice").digest("hex");

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "voice-"));
});
afterEach(() => {
  vi.unstubAllGlobals();
  rmSync(folder, { recursive: true });
});

test.each<[string, string, Record<string, string>, object, RegExp | undefined]>([
  ["whole", "a voice", { "content-length": "7" }, { md5 }, undefined],
  ["of unknown length", "a voice", {}, {}, undefined],
  ["compressed on its way", "a voice", { "content-length": "3", "content-encoding": "br" }, {}, undefined],
  ["cut short", "a vo", { "content-length": "7" }, {}, /incomplete: .* \(4 of 7 bytes\)/],
  ["another one", "no voice", {}, { md5 }, /md5 mismatch/],
  ["named like a place elsewhere", "a voice", {}, { path: "../anna.onnx" }, /not a plain file name/],
])("a file that is %s gets its name only when it is the right one", async (_how, body, headers, file, failure) => {
  vi.stubGlobal("fetch", async () => new Response(body, { headers }));
  const url = "https://voices.test/anna.onnx";
  const download = downloadFile({ path: "anna.onnx", url, size: 0, md5: "", ...file }, folder, () => {});
  if (failure) await expect(download).rejects.toThrow(failure);
  else await download;
  expect(readdirSync(folder).filter((name) => !name.endsWith(".part"))).toEqual(failure ? [] : ["anna.onnx"]);
});
