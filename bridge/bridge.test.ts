/*
 * Tests the bridge against a mocked electron that records what is sent and asked. The bridge is
 * imported once for all tests, and its object is flattened into a list of operations, so that one
 * loop can cover every group. Verbs that begin with "on" are taken as subscriptions, the others as
 * requests. The tests share the records in `shell`, and the last one expects `sent` to hold
 * nothing but the messages of loading and leaving.
 */
import { EventEmitter } from "node:events";
import { beforeAll, expect, test, vi } from "vitest";
import type { CorvaneBridge } from "./CorvaneBridge.ts";

type Operation = (...args: unknown[]) => unknown;

/**
 * `vi.mock` is lifted above the imports, so what its factory uses has to be hoisted as well.
 */
const shell = vi.hoisted(() => ({ bridge: {} as CorvaneBridge, asked: [] as unknown[][], sent: [] as unknown[][] }));
const events = new EventEmitter();
vi.mock("electron", () => ({
  contextBridge: {
    exposeInMainWorld: (name: string, bridge: CorvaneBridge) => {
      // The exposure goes into the same list as the sent messages, which lets the last test check
      // their order.
      shell.sent.push([`the page has ${name}`]);
      Object.assign(shell.bridge, bridge);
    },
  },
  ipcRenderer: {
    send: (...message: unknown[]) => shell.sent.push(message),
    invoke: async (...request: unknown[]) => {
      shell.asked.push(request);
      // The log's request fails on purpose: if the bridge didn't catch it, the rejection would be
      // left unhandled.
      if (request[0] === "log:write") throw new Error("the log is full");
      // The running number differs for each request, so an answer can't pass for that of another.
      return `answer ${shell.asked.length}`;
    },
    on: (channel: string, listener: Operation) => events.on(channel, listener),
    removeListener: (channel: string, listener: Operation) => events.off(channel, listener),
  },
}));

const page = new EventTarget();
let operations: { group: string; verb: string; run: Operation }[];
beforeAll(async () => {
  // This must come before the import, as the bridge adds its `pagehide` listener while it loads.
  vi.stubGlobal("addEventListener", page.addEventListener.bind(page));
  await import("./bridge.ts");
  operations = Object.entries(shell.bridge).flatMap(([group, verbs]) =>
    Object.entries(verbs).map(([verb, run]) => ({ group, verb, run: run as Operation })),
  );
});

/** How many arguments each operation takes. */
const ARGUMENTS: Record<string, Record<string, number>> = {
  log: { write: 2 },
  sqlite: {
    ...{ exec: 1, run: 2, select: 2 },
    ...{ txBegin: 0, txCommit: 1, txRollback: 1, txExec: 2, txRun: 3, txSelect: 3 },
  },
  updater: { check: 0, download: 0, install: 0, cancel: 0 },
  oauth: { start: 1, open: 1, pending: 0 },
  localLlm: { discover: 1, verify: 4, chat: 3 },
  covers: { save: 3, delete: 1 },
  tts: {
    ...{ listCatalog: 0, installVoice: 1, removeVoice: 1, previewVoice: 2 },
    ...{ prebake: 5, cancelPrebake: 3, deleteAudiobook: 3, renameBook: 2, removeLeftovers: 2 },
  },
};

test("each operation asks on the channel of its name, with everything that it is given, and gives the answer", async () => {
  const requests = operations.filter(({ verb }) => !verb.startsWith("on"));
  // An operation that is added to the bridge without an entry in `ARGUMENTS` makes the counts
  // differ.
  expect(requests).toHaveLength(Object.values(ARGUMENTS).flatMap(Object.keys).length);
  for (const { group, verb, run } of requests) {
    // For `sqlite.run` these are "run 0" and "run 1", so a swapped or dropped argument shows.
    const given = Array.from({ length: ARGUMENTS[group]![verb]! }, (_, at) => `${verb} ${at}`);
    const answer = await run(...given);
    // A transaction belongs to the document that asks for it.
    const args = verb === "txBegin" ? shell.sent[0]!.slice(1) : given;
    expect(shell.asked.at(-1)).toEqual([`${group}:${verb}`, ...args]);
    // The log gives no answer, and nobody hears of its failures.
    expect(answer).toBe(group === "log" ? undefined : `answer ${shell.asked.length}`);
  }
});

test("whoever listens hears what is told, until they have had enough", () => {
  const subscriptions = operations.filter(({ verb }) => verb.startsWith("on"));
  expect(subscriptions).toHaveLength(6);
  for (const { group, verb, run } of subscriptions) {
    const heard = vi.fn();
    const stop = run(heard) as () => void;
    // Derives the channel from the name: `onInstallProgress` of `tts` becomes
    // "tts:installProgress".
    const channel = `${group}:${verb[2]!.toLowerCase()}${verb.slice(3)}`;
    // The empty object takes the place of electron's event, which must not reach the callback.
    events.emit(channel, {}, "news");
    stop();
    events.emit(channel, {}, "more");
    // The channel is compared too, just so that a failure names it.
    expect([channel, heard.mock.calls]).toEqual([channel, [["news"]]]);
  }
});

test("a document tells when it begins, before it can ask for anything, and when it ends", () => {
  page.dispatchEvent(new Event("pagehide"));
  const [[, token] = []] = shell.sent;
  expect(shell.sent).toEqual([
    ["sqlite:newLoad", expect.any(Number)],
    ["the page has corvane"],
    ["sqlite:endLoad", token],
  ]);
});
