import { createHash } from "node:crypto";
import { createWriteStream, mkdtempSync, rmSync, type WriteStream } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Writable } from "node:stream";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { downloadFile } from "./tts/voices/downloadFile.ts";
import { downloadAndVerify } from "./updater/downloadAndVerify.ts";

vi.mock("electron", () => ({ app: { isPackaged: true, getVersion: () => "1.0.0" } }));
vi.mock("node:fs", async (original) => {
  const files = await original<typeof import("node:fs")>();
  return { ...files, createWriteStream: vi.fn(files.createWriteStream) };
});

const CHUNKS = 3;
const chunk = new Uint8Array(1000);
const url = "https://files.test/file";
const sha512 = createHash("sha512")
  .update(new Uint8Array(CHUNKS * chunk.length))
  .digest("hex");

let folder: string;
let line: ReadableStreamDefaultController<Uint8Array> | undefined;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "slow-"));
  vi.stubEnv("TMPDIR", folder);
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  vi.stubGlobal("fetch", async (_url: string, { signal }: { signal: AbortSignal }) => {
    const body = new ReadableStream<Uint8Array>({
      start(controller) {
        line = controller;
        signal.addEventListener("abort", () => controller.error(signal.reason));
      },
    });
    return new Response(body, { headers: { "Content-Length": String(CHUNKS * chunk.length) } });
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

const KINDS: [string, (onChunk: () => void) => Promise<unknown>][] = [
  ["a voice", (onChunk) => downloadFile({ path: "anna.onnx", url, size: 0, md5: "" }, folder, onChunk)],
  ["an update", (onChunk) => downloadAndVerify({ version: "1.0.0", notes: "", url, sha512 }, onChunk).file],
];

test.each(KINDS)("%s doesn't fill the disk", async (_name, download) => {
  // The file isn't written, which spares the disk.
  const nowhere = () => new Writable({ write: (_chunk, _encoding, done) => done() }) as WriteStream;
  vi.mocked(createWriteStream).mockImplementationOnce(nowhere);
  const part = new Uint8Array(2 ** 26);
  let left = 20;
  const pull = (controller: ReadableStreamDefaultController) => {
    if (left-- > 0) controller.enqueue(part);
    else controller.close();
  };
  vi.stubGlobal("fetch", async () => new Response(new ReadableStream({ pull })));
  await expect(download(() => {})).rejects.toThrow(/more than \d+ bytes/);
});

test.each(KINDS)("%s arrives however slow the line is, and a dead line is given up", async (_name, download) => {
  const open = async (onChunk: () => void) => {
    line = undefined;
    const arrived = download(onChunk);
    arrived.catch(() => {});
    await expect.poll(() => line).toBeDefined();
    return { arrived };
  };
  let received = 0;
  const slow = await open(() => received++);
  for (let sent = 1; sent <= CHUNKS; sent++) {
    line?.enqueue(chunk);
    await expect.poll(() => received).toBe(sent);
    await vi.advanceTimersByTimeAsync(40_000);
  }
  line?.close();
  await slow.arrived;

  const dead = await open(() => {});
  await vi.advanceTimersByTimeAsync(60_000);
  await expect(dead.arrived).rejects.toThrow("stands still");
});
