import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { type ModelServer, type Reply, startModelServer } from "#e2e/model-server/startModelServer.ts";
import { redirectVendors } from "../llm/testing/redirectVendors.ts";
import type { ChatMessage, TranslationConfig } from "../llm/types.ts";
import { parseOpenAiStreamLine, readSseStream } from "./readSseStream.ts";
import { streamChatCompletion } from "./streamChatCompletion.ts";

const openai: TranslationConfig = { provider: "openai", apiKeys: { openai: "k", anthropic: "a" }, model: "m" };
const anthropic = { ...openai, provider: "anthropic" };
const messages: ChatMessage[] = [
  { role: "system", content: "Discuss." },
  { role: "user", content: "Warum?" },
];

let server: ModelServer;

beforeAll(async () => {
  server = await startModelServer();
});
beforeEach(() => {
  server.reset();
  redirectVendors(server.origin);
});
afterEach(() => void vi.unstubAllGlobals());
afterAll(() => server.close());

test.each<[string, TranslationConfig, Reply, boolean]>([
  ["OpenAI's wire", openai, { text: ["Darum", ", ", "weil."] }, true],
  ["Anthropic's wire", anthropic, { text: ["Darum", ", ", "weil."] }, true],
  ["lines that end in CR LF", openai, { text: ["Darum", ", ", "weil."], crLf: true }, true],
  ["a broken stream", anthropic, { text: ["Darum", ", ", "weil."], cut: true }, false],
])("an answer arrives piece by piece: %s", async (_name, config, reply, complete) => {
  server.answer("Warum?", reply);
  const shown: string[] = [];
  const answer = await streamChatCompletion(messages, config, { onDelta: (text) => shown.push(text) });
  expect(answer).toEqual({ text: "Darum, weil.", complete });
  expect(shown).toEqual(["Darum", "Darum, ", "Darum, weil."]);
  const isAnthropic = config === anthropic;
  expect(server.requests[0]?.body).toEqual({
    model: "m",
    stream: true,
    ...(isAnthropic
      ? { max_tokens: 16000, system: "Discuss.", messages: messages.slice(1) }
      : { temperature: 0.7, messages }),
  });
});

test("the reasoning before an answer is never shown, not even while its mark arrives", async () => {
  server.answer("Warum?", { text: ["<thi", "nk>Hm", "m</think>", "\n\nDarum"] });
  const shown: string[] = [];
  const answer = await streamChatCompletion(messages, openai, { onDelta: (text) => shown.push(text) });
  expect([answer, [...new Set(shown)]]).toEqual([{ text: "Darum", complete: true }, ["", "Darum"]]);
});

test("a refusal fails with its code; giving up half-way gives what has arrived", async () => {
  server.answer("Warum?", { status: 401, message: "no" }, 1);
  await expect(streamChatCompletion(messages, openai, { onDelta() {} })).rejects.toThrow("LLM_AUTH_FAILED|401|");
  server.answer("Warum?", { text: Array(5000).fill("weil "), pauseMs: 20 });
  const reader = new AbortController();
  const onDelta = () => reader.abort();
  const answer = await streamChatCompletion(messages, openai, { onDelta, signal: reader.signal });
  expect(answer).toEqual({ text: expect.stringMatching(/^(weil )+$/), complete: false });
});

test.each<[TranslationConfig, Reply, string]>([
  [openai, { message: "overloaded" }, "overloaded"],
  [anthropic, { message: "Overloaded" }, "Overloaded"],
  [openai, { body: '{\n  "error": {\n    "message": "Wrong key k1"\n  }\n}' }, "Wrong key …"],
  [openai, { body: 'data: {"error": "out of memory"}\n\n' }, "out of memory"],
])("a stream that holds only a refusal fails with the provider's words: %#", async (config, reply, words) => {
  server.answer("Warum?", reply);
  const asked = streamChatCompletion(
    messages,
    { ...config, apiKeys: { openai: "k1", anthropic: "a1" } },
    { onDelta() {} },
  );
  await expect(asked).rejects.toThrow(new RegExp(`^LLM_ERROR\\|200\\|.*\\|${words}$`));
});

test("an answer in one piece is one, and what was said before a failure stays", async () => {
  const message = { role: "assistant", content: "Darum." };
  server.answer("Warum?", { body: JSON.stringify({ choices: [{ message }] }) });
  expect(await streamChatCompletion(messages, openai, { onDelta() {} })).toEqual({ text: "Darum.", complete: true });
  server.answer("Warum?", { text: "Darum, weil", message: "overloaded" });
  const broken = await streamChatCompletion(messages, anthropic, { onDelta() {} });
  expect(broken).toEqual({ text: "Darum, weil", complete: false });
});

test("only the wait for an answer's beginning has a limit", async () => {
  vi.useFakeTimers();
  const signals: AbortSignal[] = [];
  const answers = [Promise.resolve(new Response("data: [DONE]\n\n")), new Promise(() => {})];
  vi.stubGlobal("fetch", (_url: string, { signal }: { signal: AbortSignal }) => answers[signals.push(signal) - 1]);
  await streamChatCompletion(messages, openai, { onDelta() {} });
  void streamChatCompletion(messages, openai, { onDelta() {}, signal: new AbortController().signal });
  vi.advanceTimersByTime(29_000);
  expect(signals.map(({ aborted }) => aborted)).toEqual([false, false]);
  vi.advanceTimersByTime(1000);
  expect(signals.map(({ aborted }) => aborted)).toEqual([false, true]);
  vi.useRealTimers();
});

test("a character and an event may come in two halves", async () => {
  const event = (content: string) => `data: ${JSON.stringify({ choices: [{ delta: { content } }] })}\n\n`;
  const bytes = new TextEncoder().encode(`: comment\n\n${event("für 你")}data: {broken\n\n[DONE]\n\n`);
  const body = new ReadableStream<Uint8Array<ArrayBuffer>>({
    start(controller) {
      for (const byte of bytes) controller.enqueue(Uint8Array.of(byte));
      controller.close();
    },
  });
  expect(await readSseStream(body, () => {}, parseOpenAiStreamLine)).toEqual({
    text: "für 你",
    complete: true,
    unsaid: "",
  });
});

test.each([
  [
    "a model that repeats itself",
    `data: ${JSON.stringify({ choices: [{ delta: { content: "so ".repeat(9999) } }] })}\n\n`,
  ],
  ["an event that goes on", `data: ${"so ".repeat(9999)}`],
])("%s without end is cut off", async (_what, text) => {
  const event = new TextEncoder().encode(text);
  let isCancelled = false;
  const body = new ReadableStream<Uint8Array<ArrayBuffer>>({
    pull: (controller) => controller.enqueue(event),
    cancel() {
      isCancelled = true;
    },
  });
  expect((await readSseStream(body, () => {}, parseOpenAiStreamLine)).complete).toBe(false);
  await expect.poll(() => isCancelled).toBe(true);
});
