import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { setApiOrigin } from "#core/base/registry/apiOrigin.ts";
import { type HostLlmTransport, setHostLlmTransport } from "#core/base/registry/hostLlmTransport.ts";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import { installMemoryObjectStore } from "#core/base/storage/testing/memoryObjectStore.ts";
import { type ModelServer, type Reply, startModelServer } from "#e2e/model-server/startModelServer.ts";
import { apiKeyOf } from "../config/apiKeys.ts";
import { saveTranslationConfig } from "../config/translationConfig.ts";
import { PROVIDER_DESCRIPTORS } from "../providers/providerDescriptors.ts";
import { redirectVendors } from "../testing/redirectVendors.ts";
import type { TranslationConfig } from "../types.ts";
import { callLLMText } from "./callLLM.ts";
import { cleanLLMJson } from "./cleanLLMJson.ts";
import { requireLLM } from "./requireLLM.ts";
import { resolveEndpoint } from "./resolveEndpoint.ts";

let server: ModelServer;
let asked: string[];

const openai: TranslationConfig = { provider: "openai", apiKeys: { openai: "sk-secret" }, model: "gpt-4o" };
const ask = (config: TranslationConfig) =>
  callLLMText(resolveEndpoint(config), apiKeyOf(config), "Dictionary.", "Haus");
const sent = () => server.requests.map(({ headers: { authorization }, body }) => ({ authorization, body }));

beforeAll(async () => {
  server = await startModelServer();
});
beforeEach(() => {
  server.reset();
  setApiOrigin("https://api.corvane.test");
  installMemoryPlatform();
  installMemoryObjectStore();
  asked = redirectVendors(server.origin);
  setHostLlmTransport((url, init, timeoutMs) => fetch(url, { ...init, signal: AbortSignal.timeout(timeoutMs) }));
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});
afterAll(() => server.close());

test("each wire gets the request in its form", async () => {
  server.answer("Haus", " house\n");
  expect(await ask({ ...openai, apiKeys: { openai: "\u200b sk-sec\u00adret\n" } })).toBe("house");
  expect(await ask({ provider: "anthropic", apiKeys: { anthropic: "a" }, model: "claude-sonnet-5-5" })).toBe("house");
  const customEndpoint = server.openAiEndpoint;
  expect(await ask({ provider: "local", apiKeys: { openai: "sk-secret" }, model: "qwen", customEndpoint })).toBe(
    "house",
  );
  const user = { role: "user", content: "Haus" };
  const messages = [{ role: "system", content: "Dictionary." }, user];
  expect(sent()).toEqual([
    { authorization: "Bearer sk-secret", body: { model: "gpt-4o", temperature: 0.1, messages } },
    {
      authorization: undefined,
      body: {
        model: "claude-sonnet-5-5",
        max_tokens: 16000,
        system: "Dictionary.",
        messages: [user],
        thinking: { type: "between_tools" },
      },
    },
    { authorization: undefined, body: { model: "qwen", temperature: 0.1, messages } },
  ]);
  const headers = {
    "x-api-key": "a",
    "anthropic-version": "2023-06-01",
    "anthropic-dangerous-direct-browser-access": "true",
  };
  expect(server.requests[1]?.headers).toMatchObject(headers);
});

test.each(PROVIDER_DESCRIPTORS.filter(({ endpoint }) => endpoint))(
  "$id takes a key as it is sent, and says what is wrong without one",
  async ({ id, defaultModel = "" }) => {
    server.answer("Haus", "house");
    const config = { provider: id, apiKeys: { [id]: "a-key" }, model: defaultModel };
    expect(await ask(config)).toBe("house");
    expect(server.requests.at(-1)?.vendor).toBe(id);
    await expect(ask({ ...config, apiKeys: {} })).rejects.toThrow(/^LLM_AUTH_FAILED\|401\|.*\|.+/);
  },
);

test("a model that takes no system text is told everything by the reader", async () => {
  server.answer("Haus", "house");
  const customEndpoint = server.openAiEndpoint;
  expect(await ask({ provider: "custom", apiKeys: { custom: "k" }, model: "gemma-2-9b-it", customEndpoint })).toBe(
    "house",
  );
  expect(sent().at(-1)?.body.messages).toEqual([{ role: "user", content: "Dictionary.\n\nHaus" }]);
});

test("a sign-in token of Anthropic's goes where others send keys", async () => {
  server.answer("Haus", "house");
  expect(await ask({ provider: "anthropic", apiKeys: { anthropic: "sk-ant-oat01-x" }, model: "m" })).toBe("house");
  expect(sent()[0]?.authorization).toBe("Bearer sk-ant-oat01-x");
});

test.each([
  [{ text: "<think>Haus? House!</think>\n\nhouse" }, "house"],
  [{ text: "Haus? House!</think>house" }, "house"],
  [{ text: "<think>Haus? Let me" }, ""],
  [{ text: "<thought>Haus?</thought>\nhouse" }, "house"],
  [{ text: "[THINK]Haus?[/THINK]house" }, "house"],
  [{ text: "<|channel|>analysis<|message|>Haus?<|end|><|start|>assistant<|channel|>final<|message|>house" }, "house"],
  [
    {
      body: '{"choices": [{"message": {"content": [{"type": "thinking", "text": "Hm."}, {"type": "text", "text": "house"}]}}]}',
    },
    "house",
  ],
  [{ body: '{"message": "new prices", "choices": [{"message": {"content": "house"}}]}' }, "house"],
  [{ body: '{"choices": [{"message": {"content": {"a": 1}}}]}' }, ""],
  [{ body: "<html>another program</html>" }, ""],
])("of %j, only what is said to the reader counts", async (reply, said) => {
  server.answer("Haus", reply);
  expect(await ask(openai)).toBe(said);
});

test("a vendor's key never goes to an address that another provider left behind", async () => {
  server.answer("Haus", "house");
  await ask({ ...openai, customEndpoint: `${server.origin}/elsewhere` });
  expect(asked).toEqual(["https://api.openai.com/v1/chat/completions"]);
});

test.each<[Reply, string, number]>([
  [
    { status: 401, message: "Wrong key sk-secret" },
    "LLM_AUTH_FAILED|401|https://api.openai.com/v1/chat/completions|Wrong key …",
    1,
  ],
  [{ status: 503, body: "<html>" }, "LLM_SERVICE_UNAVAILABLE|503|https://api.openai.com/v1/chat/completions|", 3],
  [{ body: " " }, "LLM_EMPTY_ANALYSIS|200||", 1],
  [{ body: '{"error": {"message": "no credits"}}' }, "LLM_EMPTY_ANALYSIS|200||no credits", 1],
])("an answer of %j fails with its code", async (reply, message, attempts) => {
  server.answer("Haus", reply);
  await expect(ask(openai)).rejects.toThrow(new Error(message));
  expect(server.requests).toHaveLength(attempts);
});

test("a failure is told and logged without the secrets of a typed address", async () => {
  const customEndpoint = `${server.origin}/chat?api_key=s3cret`;
  const failure = ask({ provider: "custom", apiKeys: { custom: "k" }, model: "m", customEndpoint });
  await expect(failure).rejects.toThrow(`|${server.origin}/chat|`);
});

test("a server that isn't there is told from one that fails", async () => {
  const customEndpoint = "http://127.0.0.1:9/v1/chat/completions";
  const askAt = (provider: string) => ask({ provider, apiKeys: { custom: "k" }, model: "m", customEndpoint });
  for (const provider of ["local", "custom"]) {
    await expect(askAt(provider)).rejects.toThrow(`LLM_UNREACHABLE|0|${customEndpoint}|127.0.0.1:9`);
  }
  setHostLlmTransport(() => Promise.reject(new Error("LLM_HOST_TRANSPORT_MISSING")));
  await expect(askAt("local")).rejects.toThrow(/^LLM_HOST_TRANSPORT_MISSING$/);
});

test("a model of this computer may have to be loaded first: it is waited for longer, and asked once", async () => {
  const patience = vi.fn<HostLlmTransport>().mockRejectedValue(new Error("LLM_HOST_TRANSPORT_MISSING"));
  setHostLlmTransport(patience);
  const customEndpoint = server.openAiEndpoint;
  await expect(ask({ provider: "local", apiKeys: {}, model: "m", customEndpoint })).rejects.toThrow("LLM_HOST");
  expect(patience.mock.calls.map(([, , timeoutMs]) => timeoutMs)).toEqual([120_000]);
});

test("an answer that goes on for minutes is given up", async () => {
  const limits = vi.spyOn(AbortSignal, "timeout").mockReturnValue(AbortSignal.abort());
  await expect(ask(openai)).rejects.toThrow("LLM_UNREACHABLE");
  expect(limits.mock.calls[0]).toEqual([300_000]);
});

test.each([
  ["isn't there", [false, false], "LLM_UNREACHABLE"],
  ["admits no pages", [true, false], "LLM_ORIGIN_REFUSED"],
  ["broke off once", [true, true], "Failed to fetch"],
])("a server of the reader's own that %s is told from the others", async (_which, answers, reason) => {
  const [isThere, admitsPages] = answers;
  vi.stubGlobal("fetch", async (_url: string, { method, mode }: RequestInit) => {
    if (method === "POST" || !(mode === "no-cors" ? isThere : admitsPages)) throw new TypeError("Failed to fetch");
  });
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const customEndpoint = "https://models.test/v1/chat/completions";
  const failure = expect(
    ask({ provider: "custom", apiKeys: { custom: "k" }, model: "m", customEndpoint }),
  ).rejects.toThrow(reason);
  await vi.runAllTimersAsync();
  await failure;
  vi.useRealTimers();
});

test("without a provider, or with one that can't be reached, the failure says which", async () => {
  await expect(requireLLM()).rejects.toThrow("LLM_NOT_CONFIGURED");
  expect(() => resolveEndpoint({ ...openai, provider: "none" })).toThrow("Unsupported provider: none");
  expect(() => resolveEndpoint({ ...openai, provider: "custom" })).toThrow("Custom endpoint not configured");
});

test.each([
  ["local", "stopped, stand-in allowed", true, "http://127.0.0.1:1/v1/chat/completions", "anthropic", 0],
  ["local", "stopped, none allowed", false, "http://127.0.0.1:1/v1/chat/completions", "local", 0],
  ["local", "running, stand-in allowed", true, undefined, "local", 1],
  // A server of the reader's own is never replaced by another provider.
  ["custom", "stopped, stand-in allowed", true, "http://127.0.0.1:1/v1/chat/completions", "custom", 0],
])("the models of a %s provider: %s", async (chosen, _name, fallbackToCloud, address, provider, probes) => {
  const customEndpoint = address ?? server.openAiEndpoint;
  const apiKeys = { anthropic: "a", custom: "c" };
  await saveTranslationConfig({ provider: chosen, apiKeys, model: "qwen", customEndpoint, fallbackToCloud });
  server.answer("Haus", "house");
  server.answerAt("/v1/models", { status: 404 });
  const config = await requireLLM("lookup");
  expect(config.provider).toBe(provider);
  expect(server.requests.map(({ path }) => path)).toEqual(Array(probes).fill("/v1/models"));
});

test("a use with a cloud provider of its own keeps it, and a model that was renamed goes by its new name", async () => {
  const apiKeys = { openai: "o", deepseek: "d" };
  const features = { lookup: "deepseek" };
  await saveTranslationConfig({ provider: "openai", apiKeys, model: "gpt-4o", features, fallbackToCloud: true });
  expect((await requireLLM("lookup")).provider).toBe("deepseek");
  server.answer("Haus", "house");
  for (const model of ["deepseek-chat", "deepseek-reasoner"]) await ask({ provider: "deepseek", apiKeys, model });
  expect(sent().map(({ body }) => body)).toMatchObject([
    { model: "deepseek-v4-flash", thinking: { type: "disabled" } },
    { model: "deepseek-v4-pro", thinking: { type: "enabled" } },
  ]);
});

test.each([
  ['Sure! {"a": [1]} Anything else?', { a: [1] }],
  ['[{"a": 1}, {"a": 2', [{ a: 1 }, { a: 2 }]],
  ["```json\n{a: 'x',}\n```", { a: "x" }],
  ['{"word": "Haus", "meaning": "hou', { word: "Haus", meaning: null }],
  ['{"a": [{"b": "c"}, {"b": "d', { a: [{ b: "c" }] }],
  [JSON.stringify('{"a": "b"}'), { a: "b" }],
  ['The answer [for "Haus"]: {"a": [1]} Without {b}, as you see.', { a: [1] }],
  ['{"a": [1]}\n\n{"a": [1]}', { a: [1] }],
  ['{"a": 1}\n{"a": 2}', [{ a: 1 }, { a: 2 }]],
  ['{"a": ""No", he said.", "b": [{"c": "d"}]}', { a: '"No", he said.', b: [{ c: "d" }] }],
  [
    '{"a": "She said: "Come!" He did.", // Two\n "b/c": "d" "e": "f",}',
    { a: 'She said: "Come!" He did.', "b/c": "d", e: "f" },
  ],
  ['{"a": "b”, "c": [{"d": "e, f}, {"d": "f"}]}', { a: "b”", c: [{ d: "e, f" }, { d: "f" }] }],
])("the JSON in %j", (text, value) => {
  expect(JSON.parse(cleanLLMJson(text))).toEqual(value);
});

test("a broken answer without end is given up, a whole one isn't", () => {
  const long = `{"a": "${"x".repeat(70_000)}"`;
  expect(() => cleanLLMJson(`${long}, b}`)).toThrow("too long");
  expect(JSON.parse(cleanLLMJson(`${long}}`)).a).toHaveLength(70_000);
  // An answer as long as the analysis of a whole paragraph can still be mended.
  expect(JSON.parse(cleanLLMJson(`{"a": "${"x".repeat(30_000)}", b: 1}`)).b).toBe(1);
});
