import { afterEach, expect, test, vi } from "vitest";
import { openScan } from "./openScan.ts";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("a scan that never answers is given up, and its worker ends", async () => {
  const terminate = vi.fn();
  vi.stubGlobal(
    "Worker",
    class {
      terminate = terminate;
      postMessage() {}
    },
  );
  vi.useFakeTimers();
  const opened = expect(openScan(new Blob())).rejects.toThrow("doesn't answer");
  await vi.advanceTimersByTimeAsync(120_000);
  await opened;
  expect(terminate).toHaveBeenCalledOnce();
});
