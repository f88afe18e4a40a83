import { beforeEach, expect, test, vi } from "vitest";
import { handleChannel, onChannel } from "./handleChannel.ts";

type Listener = (event: unknown, ...args: unknown[]) => unknown;
const listeners = vi.hoisted(() => new Map<string, Listener>());
vi.mock("electron", () => ({
  app: { isPackaged: false, getPath: () => "/dev/null" },
  ipcMain: {
    handle: (channel: string, listener: Listener) => listeners.set(channel, listener),
    on: (channel: string, listener: Listener) => listeners.set(channel, listener),
  },
}));

const taken: unknown[] = [];
beforeEach(() => {
  taken.length = 0;
  handleChannel("group:ask", (_event, value: string) => taken.push(value));
  onChannel("group:tell", (_event, value: string) => taken.push(value));
});

test("the window's own page is served", () => {
  const event = { senderFrame: { url: "app://corvane/read/local_1", parent: null } };
  listeners.get("group:ask")!(event, "asked");
  listeners.get("group:tell")!(event, "told");
  expect(taken).toEqual(["asked", "told"]);
});

test.each([
  ["a foreign page", { url: "https://corvane/", parent: null }],
  ["a look-alike host", { url: "app://corvane.example/", parent: null }],
  ["a frame inside the page", { url: "app://corvane/", parent: {} }],
  ["a document that is gone", null],
])("%s gets nothing", (_who, senderFrame) => {
  expect(() => listeners.get("group:ask")!({ senderFrame }, "asked")).toThrow("group:ask: refused");
  listeners.get("group:tell")!({ senderFrame }, "told");
  expect(taken).toEqual([]);
});
