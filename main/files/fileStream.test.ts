import { writeFileSync } from "node:fs";
import { mkdtemp, open, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { fileStream } from "./fileStream.ts";

vi.mock("node:fs/promises", async (original) => {
  const files = await original<typeof import("node:fs/promises")>();
  return { ...files, open: vi.fn(files.open) };
});

let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "stream-"));
  writeFileSync(join(folder, "file"), "x".repeat(1_000_000));
});
afterAll(() => rm(folder, { recursive: true }));

type Stream = ReturnType<typeof fileStream>;

test.each<[string, number, (stream: Stream) => Promise<unknown>, unknown]>([
  ["read to its end", 999_999, async (stream) => (await new Response(stream).bytes()).length, 1_000_000],
  [
    "given up in the middle",
    999_999,
    async (stream) => {
      const reader = stream.getReader();
      await reader.read();
      await reader.cancel();
    },
    undefined,
  ],
  ["shorter than it was", 1_000_000, (stream) => new Response(stream).bytes().catch(String), /ended early/],
])("a file that is %s doesn't stay open", async (_how, end, read, outcome) => {
  vi.mocked(open).mockClear();
  const answer = await read(fileStream(join(folder, "file"), 0, end));
  if (outcome instanceof RegExp) expect(answer).toMatch(outcome);
  else expect(answer).toBe(outcome);
  const file = await vi.mocked(open).mock.results[0]?.value;
  await expect.poll(() => file.fd).toBe(-1);
});
