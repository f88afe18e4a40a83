import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openScan, type ToScanWorker } from "./openScan.ts";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const terminate = vi.fn();
beforeEach(() => {
  terminate.mockClear();
  vi.stubGlobal(
    "Worker",
    class {
      terminate = terminate;
      postMessage() {}
    },
  );
});

test("the worker of a scan that nobody wants any more ends at once", () => {
  const stopping = new AbortController();
  void openScan(new Blob(), stopping.signal);
  stopping.abort();
  expect(terminate).toHaveBeenCalledOnce();
});

test("a scan that never answers is given up, and its worker ends", async () => {
  vi.useFakeTimers();
  const opened = expect(openScan(new Blob())).rejects.toThrow("doesn't answer");
  await vi.advanceTimersByTimeAsync(120_000);
  await opened;
  expect(terminate).toHaveBeenCalledOnce();
});

test("a scan whose pages are read slowly still gives the next one", async () => {
  vi.stubGlobal(
    "Worker",
    class {
      postMessage({ question, port }: ToScanWorker) {
        port.postMessage("page" in question ? `page ${question.page}` : 3);
      }
      terminate() {}
    },
  );
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const scan = await openScan(new Blob());
  await vi.advanceTimersByTimeAsync(120_000);
  expect([scan.pages, await scan.pageImage(2)]).toEqual([3, "page 2"]);
  scan.close();
});
