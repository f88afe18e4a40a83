import { afterEach, expect, test, vi } from "vitest";
import { writeBridgeLog } from "./writeBridgeLog.ts";

afterEach(() => vi.unstubAllGlobals());

test("an error reaches the other process with its name and its own fields", () => {
  const lines: unknown[] = [];
  vi.stubGlobal("corvane", { log: { write: (...line: unknown[]) => lines.push(structuredClone(line)) } });
  const failure = Object.assign(new Error("full"), { name: "DiskError", code: "ENOSPC", stack: "" });
  writeBridgeLog("warn", ["[x] failed", failure, { err: failure, retry: () => {} }]);
  const plain = { name: "DiskError", message: "full", code: "ENOSPC" };
  expect(lines).toEqual([["warn", ["[x] failed", plain, { err: plain, retry: "[Function retry]" }]]]);
});
