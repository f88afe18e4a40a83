import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ToScanWorker } from "#core/text/ocr/openScan.ts";

const shell = vi.hoisted(() => ({ answerImport: vi.fn(async () => {}), openPdf: vi.fn() }));
vi.mock("#core/text/import/importMessages.ts", () => ({ answerImportMessage: shell.answerImport }));
vi.mock("#core/text/import/pdf/openPdf.ts", () => ({ openPdf: shell.openPdf }));
vi.mock("#core/text/search/SearchIndexCore.ts", () => ({
  SearchIndexCore: class {
    handle({ query }: { query?: string }) {
      if (query === "") throw new Error("nothing to search for");
      return [query];
    }
  },
}));
vi.mock("#core/text/ocr/pdfPageImage.ts", () => ({ pdfPageImage: async (_pdf: object, page: number) => ({ page }) }));

const worker = { onmessage: (_event: { data: unknown }): unknown => undefined, postMessage: vi.fn() };
const reportError = vi.fn();
beforeEach(() => {
  vi.resetModules();
  vi.stubGlobal("self", worker);
  vi.stubGlobal("reportError", reportError);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("whoever asks the search is answered, also when it fails", async () => {
  await import("./searchIndexWorker.ts");
  const answerTo = (query: string) => {
    worker.onmessage({ data: { requestId: 7, kind: "search", query } });
    return worker.postMessage.mock.lastCall?.[0];
  };
  expect(answerTo("Wald")).toEqual({ requestId: 7, kind: "answer", answer: ["Wald"] });
  expect(answerTo("")).toEqual({ requestId: 7, kind: "error", message: "nothing to search for" });
});

test("a question that can't be answered holds up none of the next", async () => {
  await import("./measurementWorker.ts");
  worker.postMessage.mockClear();
  // Nobody has told it of a page yet.
  for (const _question of [1, 2]) worker.onmessage({ data: { kind: "measure", paragraphs: [["Wald"]] } });
  const error = { kind: "error", message: expect.any(String) };
  await expect.poll(() => worker.postMessage.mock.calls).toEqual([[error], [error]]);
});

test("a scan gives its pages one by one, and a file that is none is reported", async () => {
  await import("./scanWorker.ts");
  const ask = (question: ToScanWorker["question"]) => {
    const port = { postMessage: vi.fn() };
    worker.onmessage({ data: { question, port } });
    return () => port.postMessage.mock.calls;
  };
  shell.openPdf.mockRejectedValueOnce(new Error("no PDF"));
  ask({ file: new File(["text"], "scan.pdf") });
  await expect.poll(() => reportError.mock.lastCall?.[0]?.message).toBe("no PDF");
  shell.openPdf.mockResolvedValueOnce({ numPages: 3 });
  await expect.poll(ask({ file: new File(["%PDF"], "scan.pdf") })).toEqual([[3]]);
  // A picture is handed over, not copied.
  await expect.poll(ask({ page: 2 })).toEqual([[{ page: 2 }, [{ page: 2 }]]]);
  const line = { text: "At the gate.", confidence: 99, bbox: { x0: 0, y0: 0, x1: 9, y1: 1 } };
  await expect.poll(ask({ recognised: [[line]] })).toEqual([["At the gate."]]);
});

test("a worker that is started ahead of its file rehearses until there is one", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  await import("./importWorker.ts");
  await vi.advanceTimersByTimeAsync(100);
  expect(shell.answerImport).toHaveBeenCalledTimes(1);
  worker.onmessage({ data: "the reader's file" });
  await vi.advanceTimersByTimeAsync(1000);
  expect(shell.answerImport.mock.calls.slice(1)).toEqual([["the reader's file", expect.any(Function)]]);
});
