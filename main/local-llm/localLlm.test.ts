/*
 * Checks the search for model runtimes, the chat proxy and the trial translation against a model
 * server that is started anew for each test. Some tests call the functions directly. Others go
 * through the handlers, which the mocked handleChannel() collects by channel name, so
 * registerLocalLlmHandlers() has to run before the map is read. The addresses of Ollama are
 * remembered for as long as the module lives, not per test.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { LocalRuntime, LocalVerifyResult } from "#bridge/CorvaneBridge.ts";
import { type ModelServer, startModelServer } from "#e2e/model-server/startModelServer.ts";
import { discoverLocalRuntimes } from "./discoverLocalRuntimes.ts";
import { proxyChat } from "./proxyChat.ts";
import { registerLocalLlmHandlers } from "./registerLocalLlmHandlers.ts";
import { probeTargets } from "./targets.ts";
import { verify } from "./verify.ts";

/**
 * vi.mock is moved above the imports, and vi.hoisted takes the map up with it, so that it exists
 * before the modules under test are loaded.
 */
const handlers = vi.hoisted(() => new Map<string, (event: object, ...args: unknown[]) => unknown>());
vi.mock("../ipc/handleChannel.ts", () => ({
  // Registering a channel again just replaces its entry, so several tests can call
  // registerLocalLlmHandlers().
  handleChannel: (channel: string, handler: () => unknown) => handlers.set(channel, handler),
}));

let server: ModelServer;
beforeEach(async () => {
  vi.stubEnv("CORVANE_LOCAL_LLM_URL", "");
  server = await startModelServer({
    models: [{ id: "small", sizeBytes: 5, thinking: true }, { id: "nomic-Embed" }, { id: "bge-reranker" }],
  });
});
afterEach(() => server.close());

test("where runtimes are looked for: the user's addresses, those of the environment, or the known ports", () => {
  expect(probeTargets().map(({ runtime, baseUrl }) => `${runtime} ${baseUrl}`)).toEqual([
    "Ollama http://127.0.0.1:11434",
    "LM Studio http://127.0.0.1:1234",
    "llama.cpp http://127.0.0.1:8080",
    "Jan http://127.0.0.1:1337",
    "GPT4All http://127.0.0.1:4891",
    "KoboldCpp http://127.0.0.1:5001",
    "vLLM http://127.0.0.1:8000",
  ]);
  // The last comma leaves an empty piece, which is dropped, and the slash at the end of an address
  // goes. Port 8080 is known and gives "llama.cpp"; 5555 isn't, so that address brings its own
  // name.
  vi.stubEnv("CORVANE_LOCAL_LLM_URL", "Ollama=http://127.0.0.1:5555, http://127.0.0.1:8080/,");
  expect(probeTargets()).toEqual([
    { baseUrl: "http://127.0.0.1:5555", runtime: "Ollama" },
    { baseUrl: "http://127.0.0.1:8080", runtime: "llama.cpp" },
  ]);
  // Blanks count as no address, so both calls read the environment, which still holds the two
  // addresses from above.
  expect(probeTargets("  ")).toEqual(probeTargets());
  const lmStudio = { baseUrl: "http://127.0.0.1:1234", runtime: "LM Studio" };
  for (const typed of [" 127.0.0.1:1234 ", "http://127.0.0.1:1234/v1/", "127.0.0.1:1234/v1/chat/completions"]) {
    expect(probeTargets(typed)).toEqual([lmStudio]);
  }
  // The label goes by the port alone, whatever the host is.
  expect(probeTargets("desk:11434")).toEqual([{ baseUrl: "http://desk:11434", runtime: "Ollama" }]);
});

test("a runtime tells its name and models; another program on such a port is none", async () => {
  const other = createServer((_request, response) => response.writeHead(403).end("<p>"));
  // Port 0 lets the system choose a free port, which address() tells only once the server listens.
  await new Promise<void>((resolve) => other.listen(0, "127.0.0.1", resolve));
  const address = `http://127.0.0.1:${(other.address() as AddressInfo).port}`;
  registerLocalLlmHandlers();
  const addresses = `${server.origin},${address},no address,http://127.0.0.1:9`;
  const [found, ...none] = (await handlers.get("localLlm:discover")!({}, addresses)) as LocalRuntime[];
  // Models for embedding and reranking stay in the list, but with chat false.
  expect(found).toEqual({
    baseUrl: server.origin,
    runtime: "Ollama",
    state: "running",
    timeoutMs: 5000,
    latencyMs: expect.any(Number),
    models: [
      { id: "small", sizeBytes: 5, thinking: true, chat: true },
      { id: "nomic-Embed", chat: false },
      { id: "bge-reranker", chat: false },
    ],
  });
  expect(none.map(({ state }) => state)).toEqual(["notfound", "notfound", "notfound"]);
  other.close();
});

test("neither a list of models nor an answer goes on for ever", async () => {
  server.models = Array.from({ length: 30_000 }, (_, at) => ({ id: `model-${at}` }));
  const [hub] = await discoverLocalRuntimes(server.origin);
  expect(hub?.models).toHaveLength(200);
  // requestRuntime() stops after the part that takes the text past 5,000,000 characters and keeps
  // that part whole. The result is therefore a little longer than the limit, and the bound below
  // leaves room for it.
  server.answer("Haus", { text: "x".repeat(9_000_000) });
  const body = JSON.stringify({ messages: [{ role: "user", content: "Haus" }] });
  expect((await proxyChat(server.openAiEndpoint, { body })).body.length).toBeLessThan(6_000_000);
});

test("a port that accepts and stays silent is told apart", async () => {
  server.answerAt("/v1/models", { headersAfterMs: 60_000 });
  // The signal has already run out, so the request fails at once with a "TimeoutError" and nobody
  // waits five seconds. It has to be restored at the end, or every later request would fail as
  // well.
  vi.spyOn(AbortSignal, "timeout").mockReturnValue(AbortSignal.abort(new DOMException("late", "TimeoutError")));
  const [silent] = await discoverLocalRuntimes(`Jan=${server.origin}`);
  expect(silent).toEqual({
    baseUrl: server.origin,
    runtime: "Jan",
    state: "unreachable",
    timeoutMs: 5000,
    models: [],
  });
  vi.restoreAllMocks();
});

test("a known Ollama answers without thinking, unless the caller wants it to", async () => {
  const other = await startModelServer({ ollama: false });
  // The search has to come before the chats, since it makes the address known as that of an
  // Ollama; withoutThinking() changes nothing for other addresses.
  await discoverLocalRuntimes(`${server.origin},${other.origin}`);
  const messages = [{ role: "user", content: "Haus" }];
  const efforts = async ({ answer, openAiEndpoint, requests }: ModelServer) => {
    answer(/./, "schön");
    for (const wish of [{}, { reasoning_effort: "high" }]) {
      const { body } = await proxyChat(openAiEndpoint, { body: JSON.stringify({ messages, ...wish }) });
      expect(body).toContain("schön");
    }
    // The search has sent requests to the same server, so only the chats are picked out.
    const asked = requests.filter(({ path }) => path === "/v1/chat/completions");
    return asked.map(({ body }) => (body as { reasoning_effort?: string }).reasoning_effort);
  };
  // The default "none" stands before the caller's fields in the merged body, so "high" replaces
  // it. The other runtime gets the body as it was written.
  expect(await efforts(server)).toEqual(["none", "high"]);
  expect(await efforts(other)).toEqual([undefined, "high"]);
  await expect(proxyChat("file:///etc/passwd", {})).rejects.toThrow("no address");
  await other.close();
});

test("a model has two minutes to answer, or as long as the page says", async () => {
  // The spy only records the limits; the real signals are still made.
  const patience = vi.spyOn(AbortSignal, "timeout");
  registerLocalLlmHandlers();
  const ask = (timeoutMs?: number) => handlers.get("localLlm:chat")!({}, `${server.origin}/none`, {}, timeoutMs);
  await ask();
  await ask(30_000);
  expect(patience.mock.calls).toEqual([[120_000], [30_000]]);
  vi.restoreAllMocks();
});

// The first row shows that the thinking and the outer blanks are cut off. The last two differ in
// where the text is missing: in the whole body, or in an answer that is otherwise complete.
test.each([
  ["a translation", "<think>Hm.</think> He stood. ", { ok: true, translation: "He stood." }],
  ["another good status", { status: 201, text: "He stood." }, { ok: true, translation: "He stood." }],
  ["a refusal", { status: 404 }, { ok: false, translation: "", error: "HTTP 404" }],
  ["nothing at all", { body: "" }, { ok: false, translation: "", error: "EMPTY_RESPONSE_BODY" }],
  ["an empty text", { text: "" }, { ok: false, translation: "", error: "EMPTY_CONTENT" }],
])("a model that is tried out and answers with %s", async (_name, reply, expected) => {
  // The reply is tied to a prompt that names both languages and holds the Dutch sentence, so a
  // wrong prompt wouldn't get it.
  server.answer(/Dutch sentence into English[\s\S]*Hij stond lang/, reply);
  expect(await verify(server.origin, "small", "nl", "en")).toMatchObject(expected);
  expect(server.requests[0]?.headers["content-type"]).toBe("application/json");
});

test("a model is tried out with a sentence in the language that is read, or a German one where there is none", async () => {
  registerLocalLlmHandlers();
  const sentenceFor = async (from: string, to: string) => {
    const result = await handlers.get("localLlm:verify")!({}, server.origin, "small", from, to);
    return (result as LocalVerifyResult).sourceText;
  };
  expect(await sentenceFor("nl", "en")).toMatch(/^Hij stond/);
  expect(await sentenceFor("ar", "en")).toMatch(/^Er stand/);
  // Nothing can be translated into its own language.
  expect(await sentenceFor("en", "en")).toMatch(/^Er stand/);
  // German is both the source and the target here, so neither candidate is left and the English
  // default is used.
  expect(await sentenceFor("de", "de")).toMatch(/^He stood/);
});

test("a model that takes no system text can be tried out, too", async () => {
  server.answer("Translate", "He stood.");
  expect(await verify(server.origin, "gemma-2-9b-it", "de", "en")).toMatchObject({
    ok: true,
    translation: "He stood.",
  });
});
