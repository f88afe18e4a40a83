/*
 * Replaces the browser's Worker with fakes that stay silent, die or answer late, to check when
 * openScan gives up and that it then ends the worker. The limit is 40 seconds without an answer
 * while a question is open.
 */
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
  // The abort listener is set before openScan first waits, so stopping works even while the page
  // count is still awaited.
  stopping.abort();
  expect(terminate).toHaveBeenCalledOnce();
});

test("a scan that never answers is given up, and its worker ends", async () => {
  vi.useFakeTimers();
  // The expectation is attached before the clock moves, so that the rejection finds a handler when
  // it comes.
  const opened = expect(openScan(new Blob())).rejects.toThrow("doesn't answer");
  await vi.advanceTimersByTimeAsync(120_000);
  await opened;
  expect(terminate).toHaveBeenCalledOnce();
});

test("a scan whose worker dies is given up at once", async () => {
  vi.stubGlobal(
    "Worker",
    class {
      onerror?: (event: { message: string }) => void;
      terminate = terminate;
      postMessage = () => this.onerror?.({ message: "out of memory" });
    },
  );
  await expect(openScan(new Blob())).rejects.toThrow("out of memory");
  expect(terminate).toHaveBeenCalledOnce();
});

test("a scan whose pages are drawn and read slowly still gives the next one, and its text", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  // The reply to the text question holds the page count and the words, which shows that both
  // reached the worker.
  const answerTo = (question: ToScanWorker["question"]) => {
    if ("file" in question) return 3;
    return "page" in question ? `page ${question.page}` : [question.recognised.length, ...(question.words ?? [])];
  };
  vi.stubGlobal(
    "Worker",
    class {
      postMessage({ question, port }: ToScanWorker) {
        setTimeout(() => port.postMessage(answerTo(question)), 30_000);
      }
      terminate() {}
    },
  );
  const afterAWhile = async <Answer>(asked: Promise<Answer>) => {
    await vi.advanceTimersByTimeAsync(30_000);
    return asked;
  };
  const scan = await afterAWhile(openScan(new Blob()));
  // No question is open now, so 120 idle seconds must not count as silence.
  await vi.advanceTimersByTimeAsync(120_000);
  expect([scan.pages, await afterAWhile(scan.pageImage(2))]).toEqual([3, "page 2"]);
  expect(await afterAWhile(scan.bookText([[], []], new Set(["sea"])))).toEqual([2, "sea"]);
  scan.close();
});
