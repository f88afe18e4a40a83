/*
 * Sends real requests to mediaResponse and compares status, headers and bytes with small files in
 * a temporary profile. The mocked `getPath` leads the media folder there. The files are written
 * once, since the tests only read them.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { mediaResponse } from "./mediaResponse.ts";

const profile = mkdtempSync(join(tmpdir(), "corvane-media-"));
vi.mock("electron", () => ({ app: { getPath: () => profile } }));

/**
 * The values repeat every 251 bytes, so a part cut at a wrong place shows: byte 800 is 47, byte
 * 801 is 48.
 */
const bytes = Buffer.from(Array.from({ length: 900 }, (_, index) => index % 251));

beforeAll(() => {
  mkdirSync(join(profile, "media", "audiobooks"), { recursive: true });
  // The upper-case ending checks that the content type doesn't depend on case.
  writeFileSync(join(profile, "media", "audiobooks", "one.WAV"), bytes);
  writeFileSync(join(profile, "media", "empty.flac"), "");
  writeFileSync(join(profile, "media", "cover.svg"), "<svg/>");
  // Lies beside the media folder, as the file that the addresses with ".." below try to reach.
  writeFileSync(join(profile, "corvane.db"), "secret");
});
afterAll(() => rmSync(profile, { recursive: true }));

async function ask(address: string, range?: string) {
  const answer = await mediaResponse(new Request(address, { headers: range ? { range } : {} }));
  return { status: answer.status, headers: answer.headers, body: Buffer.from(await answer.arrayBuffer()) };
}

// A suffix longer than the file starts at 0: 900 - 950 is below it. "-0" would start at 900, past
// the last byte, so the whole file is sent with 200. "bytes=-" has two empty numbers and becomes 0
// to 899, still as a part.
test.each([
  [undefined, 0, 899, 200],
  ["bytes=0-99", 0, 99, 206],
  ["bytes=800-", 800, 899, 206],
  ["bytes=-100", 800, 899, 206],
  ["bytes=-950", 0, 899, 206],
  ["bytes=-0", 0, 899, 200],
  ["bytes=850-999", 850, 899, 206],
  ["bytes=900-950", 0, 899, 200],
  ["bytes=500-100", 0, 899, 200],
  ["bytes=-", 0, 899, 206],
  ["bytes=0-9, 20-29", 0, 9, 206],
])("range %s of 900 bytes gives %i to %i with status %i", async (range, start, end, status) => {
  const answer = await ask("media://corvane/audiobooks/one.WAV", range);
  expect(answer.status).toBe(status);
  // Compares the whole set, so an additional header fails too.
  expect(Object.fromEntries(answer.headers)).toEqual({
    "access-control-allow-origin": "*",
    "cross-origin-resource-policy": "cross-origin",
    "access-control-allow-headers": "Range",
    "access-control-expose-headers": "Accept-Ranges, Content-Range",
    "accept-ranges": "bytes",
    "content-type": "audio/wav",
    "content-length": String(end - start + 1),
    ...(status === 206 && { "content-range": `bytes ${start}-${end}/900` }),
  });
  expect(answer.body.equals(bytes.subarray(start, end + 1))).toBe(true);
});

test("an empty file has no range, and any host will do", async () => {
  const answer = await ask("media://elsewhere/empty.flac", "bytes=0-");
  expect([answer.status, answer.headers.get("content-length"), answer.headers.get("content-type")]).toEqual([
    200,
    "0",
    "application/octet-stream",
  ]);
});

// An encoded slash doesn't split the path when the URL is parsed, so these dots are still there
// when mediaResponse looks for the file.
test.each([
  "media://corvane/",
  "media://corvane/audiobooks",
  "media://corvane/audiobooks/two.wav",
  "media://corvane/..%2Fcorvane.db",
  "media://corvane/audiobooks/%2e%2e%2f%2e%2e%2fcorvane.db",
  // Drawing it may stop the window.
  "media://corvane/cover.svg",
])("%s is not found", async (address) => {
  const answer = await ask(address);
  expect([answer.status, answer.body.toString(), answer.headers.get("access-control-allow-origin")]).toEqual([
    404,
    "not found",
    "*",
  ]);
});
