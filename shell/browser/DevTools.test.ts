/*
 * Checks the protocol's reader and its bookkeeping with two in-memory streams in place of the
 * browser's pipe. `say` writes messages as the browser would, each with a zero byte behind it.
 */
import { PassThrough } from "node:stream";
import { expect, test } from "vitest";
import { DevTools } from "./DevTools.ts";

function open() {
  const [input, output] = [new PassThrough(), new PassThrough()];
  const say = (...messages: object[]) => messages.map((message) => `${JSON.stringify(message)}\0`).join("");
  return { input, output, say, devTools: new DevTools(input, output) };
}

test("messages are understood however the pipe cuts them, and heard by those they are for", async () => {
  const { output, say, devTools } = open();
  const heard: unknown[] = [];
  const hear = (name: string) => (params: object, session?: string) => heard.push([name, params, session]);
  devTools.on("Page.loadEventFired", hear("all"));
  devTools.on("Page.loadEventFired", hear("one"), "one");
  const stop = devTools.on("Page.loadEventFired", hear("gone"));
  stop();
  const answers = [devTools.send("Page.enable"), devTools.send("Page.reload")];
  const event = (sessionId: string) => ({ method: "Page.loadEventFired", params: { word: "Äpfel" }, sessionId });
  // The answers come in reverse, 2 before 1, so they must be matched by their id and not by their
  // order.
  const bytes = Buffer.from(
    say(event("one"), event("other"), { id: 2, error: { message: "not now" } }, { id: 1, result: { done: true } }),
  );
  // The cuts fall on an empty chunk, inside the JSON, between the two bytes of `Ä`, just before a
  // zero byte and inside the last message. The fourth piece thus begins with a zero byte and holds
  // several messages.
  const cuts = [0, 3, bytes.indexOf("Ä") + 1, bytes.indexOf(0), bytes.lastIndexOf('{"id"') + 4, bytes.length];
  for (const [at, cut] of cuts.entries()) output.write(bytes.subarray(cuts[at - 1] ?? 0, cut));
  const [first, second] = await Promise.allSettled(answers);
  expect(first).toMatchObject({ value: { done: true } });
  expect(second).toMatchObject({ reason: { message: "Page.reload: not now" } });
  const params = { word: "Äpfel" };
  expect(heard).toEqual([
    ["all", params, "one"],
    ["one", params, "one"],
    ["all", params, "other"],
  ]);
});

test("whoever waits for an answer hears that the browser has ended", async () => {
  const { input, output, devTools } = open();
  // Nothing ever answers this command, so only the closing of the output can settle it.
  const answer = devTools.send("Page.enable");
  // The program isn't at fault if a message was being written when the browser ended.
  for (const pipe of [input, output]) pipe.destroy(new Error("EPIPE"));
  await expect(answer).rejects.toThrow("Page.enable: the browser has ended");
});
