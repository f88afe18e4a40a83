// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { loadMessages } from "#core/base/locale/messages.ts";
import { installSecureDisk } from "#core/base/registry/testing/secureDisk.ts";
import { getTranslationConfig, saveTranslationConfig } from "#core/study/llm/config/translationConfig.ts";
import type { TranslationConfig } from "#core/study/llm/types.ts";
import { keepPressesTogether } from "#design/interaction/keepPressesTogether.ts";
import { byTestId, click, doubleClick, render, settle, type } from "#design/testing/render.ts";
import { OnboardingCard } from "./OnboardingCard.tsx";

const before: TranslationConfig = {
  provider: "openai",
  apiKeys: { openai: "o" },
  model: "gpt-4o",
  // This feature has to be taken back: it would send its key to the address of the provider that is chosen.
  features: { chat: "custom" },
};
const runtimes = [
  {
    baseUrl: "http://127.0.0.1:11434",
    runtime: "Ollama",
    state: "running",
    models: [
      { id: "embedder", chat: false },
      { id: "qwen", chat: true },
    ],
  },
  { baseUrl: "http://127.0.0.1:8080", runtime: "llama.cpp", state: "notfound", models: [] },
];

let disk: ReturnType<typeof installSecureDisk>;
const onDone = vi.fn();
const discover = vi.fn(async () => runtimes);

beforeEach(async () => {
  onDone.mockClear();
  vi.spyOn(console, "error").mockReturnValue();
  discover.mockClear();
  vi.stubGlobal("corvane", { localLlm: { discover } });
  disk = installSecureDisk();
  await loadMessages("en");
  await saveTranslationConfig(before);
  keepPressesTogether();
  render(<OnboardingCard onDone={onDone} />);
  await settle();
  await next();
});
afterEach(() => void vi.unstubAllGlobals());

const pick = (provider: string) => click(document.querySelector<HTMLElement>(`[data-provider="${provider}"]`)!);
/** No step is passed over by a double click. */
const next = async () => {
  doubleClick(byTestId("wizard-next"));
  await settle();
};

test("a model of this computer is chosen, and the keys stay", async () => {
  const offers = Array.from(document.querySelectorAll("[data-provider]"), ({ textContent }) => textContent);
  expect(offers.slice(0, 3)).toEqual(["OllamaRunning2 models", "llama.cppNot found127.0.0.1:8080", "OpenAIKey saved"]);
  // Of the others, most want a key and some an address.
  expect(offers).toEqual(expect.arrayContaining(["Groq", expect.stringMatching(/Endpoint$/)]));
  pick("local-llamacpp");
  pick("local-ollama");
  await next();
  expect(document.body.textContent).toContain("Point Corvane at Ollama");
  expect(await getTranslationConfig()).toEqual(before);
  await next();
  expect(await getTranslationConfig()).toEqual({
    provider: "local",
    apiKeys: { openai: "o" },
    model: "qwen",
    customEndpoint: "http://127.0.0.1:11434/v1/chat/completions",
    features: {},
  });
  await next();
  expect(onDone).toHaveBeenCalledOnce();
});

test("a provider gets its key, and the setup ends only once that is saved", async () => {
  pick("local-ollama");
  pick("custom");
  await next();
  expect(document.body.textContent).toContain("Point Corvane at your endpoint");
  click(byTestId("wizard-back"));
  pick("groq");
  const chosen = document.querySelectorAll<HTMLElement>("[data-provider][aria-pressed=true]");
  expect(Array.from(chosen, ({ dataset }) => dataset.provider)).toEqual(["groq"]);
  await next();
  const key = byTestId<HTMLInputElement>("onboarding-key-input");
  expect(key.type).toBe("password");
  type(key, "gsk-1");
  disk.isFull = true;
  await next();
  expect(byTestId("wizard-header").textContent).toBe("Step 3 of 3");
  const dots = [1, 2, 3].map((step) => byTestId(`wizard-step-${step}`).dataset.state);
  expect(dots).toEqual(["done", "done", "current"]);
  disk.isFull = false;
  await next();
  expect(byTestId("wizard-header").textContent).toBe("Done");
  // The way back is gone, since it wouldn't take back what is saved.
  expect(document.querySelector("[data-testid=wizard-back], [data-testid=wizard-skip]")).toBeNull();
  expect(await getTranslationConfig()).toEqual({
    provider: "groq",
    apiKeys: { openai: "o", groq: "gsk-1" },
    model: "llama-3.3-70b-versatile",
    features: {},
  });
});

test("the address of a model can be changed and is no secret, and each step begins at its top", async () => {
  pick("local-ollama");
  document.querySelector(".onb-scroll")!.scrollTop = 300;
  await next();
  expect(document.querySelector(".onb-scroll")!.scrollTop).toBe(0);
  const address = byTestId<HTMLInputElement>("onboarding-key-input");
  expect([address.type, address.value]).toEqual(["text", "http://127.0.0.1:11434/v1/chat/completions"]);
  type(address, "http://192.168.1.20:11434/v1/chat/completions");
  click(byTestId("wizard-back"));
  expect(byTestId("wizard-header").textContent).toBe("Step 2 of 3");
  await next();
  await next();
  const customEndpoint = "http://192.168.1.20:11434/v1/chat/completions";
  expect(await getTranslationConfig()).toMatchObject({ apiKeys: { openai: "o" }, customEndpoint, model: "qwen" });
  // The runtimes aren't looked for again: that would replace the typed model by one that is found.
  expect(discover).toHaveBeenCalledOnce();
});

test.each([
  ["isn't chosen for somebody who has chosen none", { provider: "none" }, []],
  ["stands in for one of this computer that is gone", { provider: "local", model: "gone" }, ["local-ollama"]],
])("a model that is found %s", async (_what, config, chosen) => {
  await saveTranslationConfig({ ...before, ...config } as TranslationConfig);
  document.body.replaceChildren();
  render(<OnboardingCard onDone={onDone} />);
  await settle();
  await next();
  expect(byTestId("wizard-card").textContent).toContain("Ollama");
  const pressed = document.querySelectorAll<HTMLElement>("[data-provider^=local][aria-pressed=true]");
  expect(Array.from(pressed, ({ dataset }) => dataset.provider)).toEqual(chosen);
});

test("whoever skips keeps what was there", async () => {
  pick("groq");
  click(byTestId("wizard-skip"));
  await settle();
  expect(onDone).toHaveBeenCalledOnce();
  expect(await getTranslationConfig()).toEqual(before);
});
