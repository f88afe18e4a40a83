/*
 * Checks how `SynthesisProcess` matches replies to requests, and what happens to waiting requests
 * when its child process ends. `fork` gives a fake child that records requests and replies only
 * when told to, so each test picks the order of events. The fakes gather in `started`, which is
 * emptied before each test.
 */
import { EventEmitter } from "node:events";
import { beforeEach, expect, test, vi } from "vitest";
import type { SynthRequest } from "./messages.ts";
import { SynthesisProcess } from "./SynthesisProcess.ts";

class Child extends EventEmitter {
  readonly requests: SynthRequest[] = [];
  send = (request: SynthRequest) => this.requests.push(request);
  answer(at: number, reply: object): void {
    // The id is read from the recorded request because `seq` counts on across tests, so no test
    // can rely on fixed ids.
    this.emit("message", { id: this.requests[at]?.id, ...reply });
  }
}

const started = vi.hoisted(() => [] as unknown[]);
// `push` returns the new length, so the index one below it is the child just added.
vi.mock("node:child_process", () => ({ fork: () => started.at(started.push(new Child()) - 1) }));
vi.mock("./espeakDir.ts", () => ({ espeakDir: () => "sounds" }));
vi.mock("../../log/mainLogger.ts", () => ({ mainLogger: { warn() {} } }));

const child = (at: number) => started[at] as Child;
beforeEach(() => void started.splice(0));

test("each text gets its own answer, in whatever order they come", async () => {
  const speaker = new SynthesisProcess();
  const texts = ["one", "two", "three"].map((text) => speaker.synth(text, "anna"));
  const speech = { pcm: new Uint8Array(2), sampleRate: 100 };
  child(0).answer(1, { error: "no tokens" });
  // Without a `sampleRate` the reply counts as incomplete and rejects.
  child(0).answer(2, { pcm: speech.pcm });
  child(0).answer(0, speech);
  const outcomes = (await Promise.allSettled(texts)).map((text) =>
    "value" in text ? text.value : text.reason.message,
  );
  expect(outcomes).toEqual([speech, "no tokens", "tts synth process returned an incomplete result"]);
  expect(started).toHaveLength(1);
});

test("a process that ends takes along what it was asked, and nothing that the next one is", async () => {
  const speaker = new SynthesisProcess();
  const lost = speaker.synth("one", "anna");
  child(0).emit("error", new Error("no memory"));
  await expect(lost).rejects.toThrow("exited");
  const next = speaker.synth("two", "anna");
  // The late `exit` of the first child must not reject "two": `#exited` ignores a child that is no
  // longer the current one.
  child(0).emit("exit", 1);
  child(1).answer(0, { pcm: new Uint8Array(2), sampleRate: 100 });
  expect(await next).toMatchObject({ sampleRate: 100 });
});
