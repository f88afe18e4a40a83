import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ManualTocApi } from "../backend/ManualTocApi.ts";
import type { ManualTocEntry } from "../backend/records/notes.ts";
import { setMirrorOwner } from "../mirror/owner.ts";
import { replaceEntry } from "./replaceEntry.ts";

const HISTORIES = Number(process.env.N ?? 500);
const CHANGES = { laptop: { title: "zwei" }, desktop: { level: 2 } };

const old: ManualTocEntry = { id: "0", rawStart: 5, kind: "manual", title: "eins", level: 1, hidden: false };

let state = 1;
/** A random whole number below `limit`, the same ones in each run. */
function random(limit: number): number {
  state = (state * 48_271) % 2_147_483_647;
  return state % limit;
}

/** Requests and answers that are on their way. The test lets them arrive in any order. */
let underWay: (() => void)[];
let entries: ManualTocEntry[];

/**
 * Sends a request to the backend. One in five gets lost, or its answer does, or it arrives after its sender has given
 * up.
 */
function send<Answer>(carryOut: () => Answer): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const fate = random(15);
    underWay.push(() => {
      if (fate === 0) return reject(new Error("lost"));
      if (fate === 1) {
        underWay.push(carryOut);
        return reject(new Error("late"));
      }
      const answer = carryOut();
      underWay.push(() => (fate === 2 ? reject(new Error("without an answer")) : resolve(answer)));
    });
  });
}

beforeEach(() => {
  setMirrorOwner("ann", true);
  vi.spyOn(ManualTocApi, "listByBook").mockImplementation(() => send(() => ({ entries: [...entries] })));
  vi.spyOn(ManualTocApi, "deleteById").mockImplementation((_bookId, id) =>
    send(() => {
      entries = entries.filter((entry) => entry.id !== id);
    }),
  );
  const answers = new Map<string, ManualTocEntry>();
  vi.spyOn(ManualTocApi, "create").mockImplementation(({ bookId: _, ...body }, options) =>
    send(() => {
      const requestId = options?.headers?.["X-Request-Id"] ?? "";
      const entry = answers.get(requestId) ?? { hidden: false, kind: "manual", ...body, id: String(answers.size + 1) };
      if (!answers.has(requestId)) entries = [...entries, entry];
      answers.set(requestId, entry);
      return { entry };
    }),
  );
});
afterEach(() => vi.restoreAllMocks());

test("what two computers change of a chapter at the same time is all there, once, whatever the lines do to it", async () => {
  for (let history = 1; history <= HISTORIES; history++) {
    underWay = [];
    entries = [old];
    let running = 0;
    for (const [computer, change] of Object.entries(CHANGES)) {
      running++;
      const { id: _, ...rest } = old;
      const input = { bookId: "b1", ...rest, ...change };
      const sendUntilDone = async (): Promise<unknown> =>
        replaceEntry({ input, seen: old }, `${history} ${computer}`).catch(sendUntilDone);
      void sendUntilDone().then(() => running--);
    }
    while (running > 0 || underWay.length > 0) {
      underWay.splice(random(underWay.length), 1)[0]?.();
      // Gives the code that has just got an answer time to go on.
      for (let turn = 0; turn < 15; turn++) await null;
    }
    expect(entries, `history ${history}`).toMatchObject([{ title: "zwei", level: 2 }]);
  }
}, 600_000);
