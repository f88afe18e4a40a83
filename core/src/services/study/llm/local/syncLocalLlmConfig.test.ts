/*
 * Runs the scan for local model runtimes against a stubbed bridge and checks which model the
 * stored config ends up with. Each case sets `running`, saves a config, calls syncLocalLlmConfig
 * and reads the config back. The later tests go to findLocalRuntimes, testLocalModel and
 * applyFoundLocalModel directly.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import { installMemoryObjectStore } from "#core/base/storage/testing/memoryObjectStore.ts";
import { getTranslationConfig, saveTranslationConfig } from "../config/translationConfig.ts";
import { DEFAULT_TRANSLATION_CONFIG, type TranslationConfig } from "../types.ts";
import { findLocalRuntimes } from "./findLocalRuntimes.ts";
import { type LocalRuntime, testLocalModel } from "./localLlm.ts";
import { applyFoundLocalModel } from "./localModels.ts";
import { syncLocalLlmConfig } from "./syncLocalLlmConfig.ts";

/**
 * The id "embed" stands for a model that can't chat. In the first case runtime "a" has nothing
 * else, so the choice falls on "x" of runtime "b".
 */
const runtime = (baseUrl: string, ...models: string[]) => ({
  baseUrl,
  models: models.map((id) => ({ id, chat: id !== "embed" })),
});
const local = (baseUrl: string, model: string) => ({
  provider: "local",
  customEndpoint: `${baseUrl}/v1/chat/completions`,
  model,
});
/** Running at the default ports, and at an address that only the user knows. */
let running: ReturnType<typeof runtime>[];
let storage: Map<string, string>;
const TYPED = "http://192.168.0.9:7777";

// Without an address, `discover` leaves out the runtime at TYPED; with one, it returns just the
// match. So TYPED is found only if findLocalRuntimes passes on the base address from the current
// model's key.
beforeEach(() => {
  vi.spyOn(console, "info").mockReturnValue();
  ({ storage } = installMemoryPlatform());
  installMemoryObjectStore();
  vi.stubGlobal("corvane", {
    localLlm: {
      discover: async (address?: string) =>
        running.filter(({ baseUrl }) => (address ? baseUrl === address : baseUrl !== TYPED)),
    },
  });
});
afterEach(() => vi.unstubAllGlobals());

// Columns: name, config before, runtimes found, fields expected after. For the model that is gone,
// the current key "b|y" isn't among the keys ["a|x"], so the first one is taken and the endpoint
// becomes "a/v1/chat/completions". With no runtimes there is no key, and the config comes back as
// it was.
test.each<[string, Partial<TranslationConfig>, ReturnType<typeof runtime>[], Partial<TranslationConfig>]>([
  [
    "nobody chosen: the first model",
    { provider: "none" },
    [runtime("a", "embed"), runtime("b", "x", "y")],
    local("b", "x"),
  ],
  ["a cloud provider stays", { provider: "openai" }, [runtime("a", "x")], { provider: "openai" }],
  ["the chosen model stays", local("b", "y"), [runtime("a", "x"), runtime("b", "x", "y")], local("b", "y")],
  ["so does one at a typed address", local(TYPED, "z"), [runtime("a", "x"), runtime(TYPED, "z")], local(TYPED, "z")],
  ["a model that is gone gives way to another", local("b", "y"), [runtime("a", "x")], local("a", "x")],
  [
    "a stopped runtime changes nothing, whatever keys there are",
    { ...local("b", "y"), apiKeys: { deepseek: "key" } },
    [],
    local("b", "y"),
  ],
])("%s", async (_name, config, found, expected) => {
  running = found;
  await saveTranslationConfig({ ...DEFAULT_TRANSLATION_CONFIG, ...config });
  // Both are taken before the sync: the config as it reads back once saved, and the raw stored
  // values, which show whether anything was written.
  const [before, written] = [await getTranslationConfig(), [...storage.values()]];
  await syncLocalLlmConfig();
  const after = await getTranslationConfig();
  expect(after).toMatchObject(expected);
  // Settings that stay the same aren't written anew.
  if (JSON.stringify(after) === JSON.stringify(before)) expect([...storage.values()]).toEqual(written);
});

test("a model's runtime is listed once, also when its address was typed", async () => {
  running = [runtime("a", "x"), runtime("b", "y"), runtime(TYPED, "z")];
  // An empty key has no address, so only the default ports are scanned. For "b|y" both scans find
  // "b", and the second find is dropped. TYPED comes from the second scan alone and stands first.
  const addresses = async (modelKey: string) => (await findLocalRuntimes(modelKey)).map(({ baseUrl }) => baseUrl);
  expect(await Promise.all(["", "b|y", `${TYPED}|z`].map(addresses))).toEqual([
    ["a", "b"],
    ["a", "b"],
    [TYPED, "a", "b"],
  ]);
});

test("a model is tried out from the language that is read into the reader's own", async () => {
  const verify = vi.fn(async () => ({ ok: true }));
  vi.stubGlobal("corvane", { localLlm: { verify } });
  expect(await testLocalModel("a", "x", "de", "en")).toEqual({ ok: true });
  expect(verify).toHaveBeenCalledWith("a", "x", "de", "en");
  // Without a bridge the call must not throw, but resolve to a result that says so.
  vi.stubGlobal("corvane", undefined);
  expect(await testLocalModel("a", "x", "de", "en")).toMatchObject({ ok: false, error: "NO_HOST" });
});

// Compares identity, not content: syncLocalLlmConfig takes the same object as the sign that there
// is nothing to save. It returns early for a cloud provider, so the rule is tested on
// applyFoundLocalModel itself.
test("what is found while a cloud provider is chosen changes nothing", () => {
  const cloud = { ...DEFAULT_TRANSLATION_CONFIG, provider: "openai" };
  expect(applyFoundLocalModel(cloud, [runtime("a", "x")] as LocalRuntime[])).toBe(cloud);
});
