import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { OcrWorkerClient } from "./OcrWorkerClient.ts";
import type { OcrRequest } from "./workerMessages.ts";
import { workAside } from "./workOnFile.ts";

class FakeWorker {
  static last: FakeWorker;
  onmessage?: (event: { data: unknown }) => void;
  onerror?: (event: { message: string }) => void;
  terminate = vi.fn();
  postMessage = vi.fn();
  constructor() {
    FakeWorker.last = this;
  }
}

beforeEach(() => void vi.stubGlobal("Worker", FakeWorker));
afterEach(() => vi.unstubAllGlobals());

const read = { type: "read" } as OcrRequest;

test.each<[string, (client: OcrWorkerClient) => void, string]>([
  [
    "can't read",
    () => FakeWorker.last.onmessage?.({ data: { id: 2, ok: false, error: "no ink" } }),
    "OCR worker: no ink",
  ],
  ["crashes", () => FakeWorker.last.onerror?.({ message: "out of memory" }), "OCR worker crashed: out of memory"],
  ["is ended", (client) => client.terminate(), "OCR worker was ended"],
])("whoever waits for a worker that %s hears of it", async (_what, happen, message) => {
  const client = new OcrWorkerClient("");
  const [first, second] = [client.request(read), client.request(read)];
  const line = { text: "Wald", confidence: 90 };
  FakeWorker.last.onmessage?.({ data: { id: 1, ok: true, line } });
  expect(await first).toMatchObject({ line });
  happen(client);
  await expect(second).rejects.toThrow(message);
});

test("a large file is worked on aside, by a worker that doesn't stay", async () => {
  const file = new Blob([new Uint8Array(2_000_000)]);
  const digest = workAside("digest", file);
  expect(FakeWorker.last.postMessage).toHaveBeenCalledWith({ kind: "digest", file });
  FakeWorker.last.onmessage?.({ data: "abc" });
  expect(await digest).toBe("abc");
  expect(FakeWorker.last.terminate).toHaveBeenCalled();
  const failing = workAside("digest", file);
  FakeWorker.last.onerror?.({ message: "" });
  await expect(failing).rejects.toThrow("file worker died");
  expect(FakeWorker.last.terminate).toHaveBeenCalled();
});
