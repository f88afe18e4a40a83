/*
 * Runs `downloadFile` with a replaced `fetch` and a real folder. The first test checks which
 * answers earn a file its final name, the second how long a silent connection is tolerated.
 */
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

// Each row has a description, the body, the headers, changes to the catalog entry and the expected
// failure. The compressed row announces 3 bytes and receives 7, which is fine because its length
// isn't compared.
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
  // Partial files are left out, since a download that was cut short may leave one.
  expect(readdirSync(folder).filter((name) => !name.endsWith(".part"))).toEqual(failure ? [] : ["anna.onnx"]);
  // A damaged file is deleted, so that no later download continues it.
  if (failure?.source.includes("md5")) expect(readdirSync(folder)).toEqual([]);
});

test("a slow line is waited for as long as something comes, and no longer", async () => {
  // Just these two are faked, so that streams and file writes go on in real time.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const line = new TransformStream<Uint8Array, Uint8Array>();
  const writer = line.writable.getWriter();
  vi.stubGlobal("fetch", async (_url: string, { signal }: RequestInit) => {
    // The replaced `fetch` has to pass the abort on to the body itself, or the download would
    // never end.
    signal?.addEventListener("abort", () => void writer.abort(signal.reason));
    return new Response(line.readable);
  });
  const onChunk = vi.fn();
  const download = downloadFile({ path: "anna.onnx", url: "https://voices.test", size: 0, md5: "" }, folder, onChunk);
  const ending = expect(download).rejects.toThrow("the connection stands still");
  for (const count of [1, 2, 3]) {
    // Three waits of 50 seconds exceed the limit of 60 together, but each chunk starts it anew.
    vi.advanceTimersByTime(50_000);
    await writer.write(new Uint8Array(5));
    await vi.waitFor(() => expect(onChunk).toHaveBeenCalledTimes(count), 5000);
  }
  vi.advanceTimersByTime(60_000);
  await ending;
  // The timer must be cleared after a failure too.
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});
