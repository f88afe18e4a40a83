/*
 * Checks that the transport hands address, request and time limit to the shell's bridge unchanged,
 * and turns the reply into a status, an ok flag and a text to be awaited.
 */
import { expect, test, vi } from "vitest";
import { desktopLlmTransport } from "./desktopLlmTransport.ts";

test.each([
  [200, true],
  [404, false],
])("a model's answer with status %i is a good one: %s", async (status, ok) => {
  const chat = vi.fn(async () => ({ status, body: "schön" }));
  vi.stubGlobal("corvane", { localLlm: { chat } });
  const request = { method: "POST", headers: { "X-Test": "1" }, body: "{}" };
  const answer = await desktopLlmTransport("http://127.0.0.1:1/v1", request, 30_000);
  expect([answer.status, answer.ok, await answer.text()]).toEqual([status, ok, "schön"]);
  expect(chat).toHaveBeenCalledWith("http://127.0.0.1:1/v1", request, 30_000);
  vi.unstubAllGlobals();
});
