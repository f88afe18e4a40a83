/*
 * Checks who may use the channels, by calling the registered listeners with made-up sender frames.
 * The mocked ipcMain puts listeners of both kinds in one map, and what gets through to a handler
 * is collected in a list that is emptied before each test. The last test concerns types alone.
 */
import type { IpcMainInvokeEvent } from "electron";
import { beforeEach, expect, expectTypeOf, test, vi } from "vitest";
import { handleChannel, onChannel } from "./handleChannel.ts";
import type { pushEvent } from "./pushEvent.ts";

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
  handleChannel("covers:delete", (_event, value) => void taken.push(value));
  onChannel("sqlite:newLoad", (_event, value) => taken.push(value));
});

test("the window's own page is served", () => {
  const event = { senderFrame: { url: "app://corvane/read/local_1", parent: null } };
  listeners.get("covers:delete")!(event, "asked");
  listeners.get("sqlite:newLoad")!(event, 7);
  expect(taken).toEqual(["asked", 7]);
});

// Each sender breaks one condition. The look-alike begins with the same text as the real address,
// so comparing beginnings would let it in; the inner frame has the right address but also a
// parent.
test.each([
  ["a foreign page", { url: "https://corvane/", parent: null }],
  ["a look-alike host", { url: "app://corvane.example/", parent: null }],
  ["a frame inside the page", { url: "app://corvane/", parent: {} }],
  ["a document that is gone", null],
])("%s gets nothing", (_who, senderFrame) => {
  // A request is awaited, so its refusal is an error the sender can see. A one-way message has no
  // answer and is dropped without throwing.
  expect(() => listeners.get("covers:delete")!({ senderFrame }, "asked")).toThrow("covers:delete: refused");
  listeners.get("sqlite:newLoad")!({ senderFrame }, 7);
  expect(taken).toEqual([]);
});

// These expectations are settled by the type checker and do nothing when the test runs.
test("what a handler takes and gives is what the page sends and awaits", () => {
  type Handler = Parameters<typeof handleChannel<"covers:save">>[1];
  expectTypeOf<Parameters<Handler>>().toEqualTypeOf<[IpcMainInvokeEvent, string, Uint8Array, string]>();
  expectTypeOf<ReturnType<Handler>>().toEqualTypeOf<string | Promise<string>>();
  expectTypeOf<Parameters<typeof pushEvent<"updater:progress">>[2]>().toEqualTypeOf<{ percent: number }>();
});
