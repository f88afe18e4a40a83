// @vitest-environment happy-dom
import { act } from "react";
import { Route, Routes } from "react-router";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { setHostLlmTransport } from "#core/base/registry/hostLlmTransport.ts";
import { installSecureDisk } from "#core/base/registry/testing/secureDisk.ts";
import { getTranslationConfig, saveTranslationConfig } from "#core/study/llm/config/translationConfig.ts";
import { byTestId, click, press, settle } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { AiSettingsModal } from "./AiSettingsModal.tsx";
import { TranslationSettings } from "./TranslationSettings.tsx";

const ollama = {
  ...{ baseUrl: "http://127.0.0.1:11434", runtime: "Ollama", state: "running", latencyMs: 7, timeoutMs: 800 },
  models: [
    { id: "qwen", chat: true, sizeBytes: 4_700_000_000 },
    { id: "gemma", chat: true, sizeBytes: 815_000_000, thinking: true },
  ],
};
const lmStudio = {
  ...{ baseUrl: "http://127.0.0.1:1234", runtime: "LM Studio", state: "unreachable", latencyMs: 0, timeoutMs: 2000 },
  models: [],
};
const discover = vi.fn();
const verify = vi.fn();

beforeEach(() => {
  installSecureDisk();
  discover.mockReset().mockResolvedValue([ollama, lmStudio]);
  verify.mockReset();
  vi.stubGlobal("corvane", { localLlm: { discover, verify } });
});
afterEach(() => void vi.unstubAllGlobals());

const runtime = (name: string) =>
  [...document.querySelectorAll<HTMLElement>("[data-testid=local-runtime]")].find(({ textContent }) =>
    textContent.includes(name),
  )!;
const result = () => document.querySelector<HTMLElement>("[data-testid=local-llm-test-result]");

test("a model of this computer is tried out, and what came of it is shown until the next try or look", async () => {
  // Models of this computer can be tried out while another provider is in use.
  await saveTranslationConfig({ provider: "groq", model: "", apiKeys: { groq: "gsk-1" } });
  await showScreen(<TranslationSettings layout="desktop" />);
  click([...document.querySelectorAll<HTMLElement>("[data-testid=local-model]")][1]!);
  const button = byTestId<HTMLButtonElement>("local-llm-test");
  for (const answer of [
    { ok: true, latencyMs: 1234, sourceText: "Es regnet.", translation: "It is raining." },
    { ok: false, latencyMs: 2000, sourceText: "Es regnet.", translation: "" },
  ]) {
    const trial = Promise.withResolvers<object>();
    verify.mockReturnValueOnce(trial.promise);
    click(button);
    expect([button.disabled, button.textContent, result()]).toEqual([true, "Testing…", null]);
    expect(runtime("LM Studio").textContent).not.toContain("Testing…");
    await act(async () => trial.resolve(answer));
    expect([button.disabled, result()?.textContent.includes("Failed")]).toEqual([false, !answer.ok]);
    expect(result()?.textContent).toContain(answer.translation);
    expect(byTestId("local-llm-test-latency").textContent).toBe(`${(answer.latencyMs / 1000).toFixed(1)}s`);
  }
  expect(verify.mock.lastCall).toEqual([ollama.baseUrl, "gemma", "de", "en"]);

  // The result isn't shown at the other runtime, whose model wasn't tried.
  click(runtime("LM Studio").querySelector<HTMLElement>("[aria-expanded]")!);
  expect(result()).toBeNull();
  click(runtime("Ollama").querySelector<HTMLElement>("[aria-expanded]")!);
  expect(result()).not.toBeNull();

  const scanAgain = async () => {
    click([...document.querySelectorAll("button")].find(({ textContent }) => textContent === "Scan again")!);
    await settle();
    return byTestId("local-runtimes").textContent;
  };
  expect([await scanAgain(), result()]).toEqual([expect.stringContaining("Ollama"), null]);
  discover.mockResolvedValue([lmStudio]);
  expect(await scanAgain()).toContain("Start Ollama or LM Studio");
});

test("the first runtime that answers is open, another one opens in its place and says what is wrong with it", async () => {
  await showScreen(<TranslationSettings layout="desktop" />);
  expect(byTestId("local-runtimes").textContent).toContain("1 of 2 running · last scan just now");
  const open = () => [ollama, lmStudio].map((each) => runtime(each.runtime).matches("[data-open]"));
  const toggle = (name: string) => click(runtime(name).querySelector<HTMLElement>("[aria-expanded]")!);
  expect([open(), runtime("Ollama").textContent]).toEqual([
    [true, false],
    expect.stringMatching(/4\.7 GB.*thinking.*815 MB/i),
  ]);
  click([...runtime("LM Studio").querySelectorAll("button")].find(({ textContent }) => textContent === "Test")!);
  expect([open(), verify.mock.calls]).toEqual([[false, true], []]);
  expect(runtime("LM Studio").textContent).toMatch(/^Unreachable.*1234.*within 2 s/);
  expect(runtime("LM Studio").querySelector(".ai-runtime-body .ai-status")?.textContent).toBe("no response");
  const now = vi.spyOn(Date, "now").mockReturnValue(Date.now() + 150_000);
  toggle("LM Studio");
  expect(byTestId("local-runtimes").textContent).toContain("last scan 2 min ago");
  now.mockRestore();
  expect(open()).toEqual([false, false]);
  toggle("Ollama");
  press(runtime("Ollama").querySelectorAll("[data-testid=local-model]")[1]!, "Enter");
  await settle();
  expect((await getTranslationConfig()).model).toBe("gemma");
});

test("the model in use is the one that is marked, and stays in use, whichever comes first", async () => {
  const customEndpoint = `${ollama.baseUrl}/v1/chat/completions`;
  await saveTranslationConfig({ provider: "local", model: "gemma", apiKeys: {}, customEndpoint });
  await showScreen(<TranslationSettings layout="desktop" />);
  await settle();
  const models = [...document.querySelectorAll("[data-testid=local-model]")];
  expect(models.map((model) => model.matches("[data-selected]"))).toEqual([false, true]);
  expect((await getTranslationConfig()).model).toBe("gemma");
});

test("the settings of the models over another screen go by their button and by Escape", async () => {
  const close = vi.fn();
  await showScreen(<AiSettingsModal close={close} />);
  expect(byTestId("ai-settings-modal").textContent).toContain("Settings");
  click(byTestId("settings-panel-close"));
  press(document.body, "Escape");
  expect(close).toHaveBeenCalledTimes(2);
});

test("what is found once the settings are closed changes nothing", async () => {
  const found = Promise.withResolvers<object[]>();
  discover.mockReturnValue(found.promise);
  const settings = <Route path="/settings" element={<TranslationSettings layout="desktop" />} />;
  const shown = await showScreen(<Routes>{settings}</Routes>, "/settings");
  // Before the look has ended, it can't be said that there are no runtimes.
  expect(byTestId("local-runtimes").textContent).toBe("");
  act(() => shown.navigate("/"));
  await act(async () => found.resolve([ollama]));
  await settle();
  expect((await getTranslationConfig()).provider).toBe("none");
});

test("of another runtime, the first model that can chat is tested, and asked there", async () => {
  const embedder = { id: "embedder", chat: false };
  const other = { ...lmStudio, state: "running", models: [embedder, { id: "phi", chat: true }] };
  discover.mockResolvedValue([ollama, other]);
  const asked: unknown[] = [];
  setHostLlmTransport(async (url, { body = "" }) => {
    asked.push([url, JSON.parse(body).model]);
    throw new Error("stopped");
  });
  await showScreen(<TranslationSettings layout="desktop" />);
  click(runtime("LM Studio").querySelector<HTMLElement>("[aria-expanded]")!);
  click(byTestId("capability-run"));
  await settle();
  expect(asked).toEqual([[`${other.baseUrl}/v1/chat/completions`, "phi"]]);
});

test("how one model did in its test says nothing about another", async () => {
  await showScreen(<TranslationSettings layout="desktop" />);
  const state = () => byTestId("capability-test").dataset.state;
  click(byTestId("capability-run"));
  await settle();
  expect(state()).toBe("fail");
  click([...document.querySelectorAll<HTMLElement>("[data-testid=local-model]")][1]!);
  expect(state()).toBe("idle");
});
