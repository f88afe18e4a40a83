// @vitest-environment happy-dom
import { act } from "react";
import { expect, test, vi } from "vitest";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import { installMemoryObjectStore } from "#core/base/storage/testing/memoryObjectStore.ts";
import { render } from "#design/testing/render.ts";
import { installStudy } from "../../testing/installStudy.ts";
import { getTranslationConfig, saveTranslationConfig } from "../config/translationConfig.ts";
import { type LoadedTranslationConfig, useTranslationConfig } from "../config/useTranslationConfig.ts";
import type { TranslationConfig } from "../types.ts";
import { capabilityVerdictOf } from "./capabilityVerdicts.ts";
import { type CapabilityTestRun, useCapabilityTest } from "./useCapabilityTest.ts";

let modelTest: CapabilityTestRun;
function Test({ config }: { config: TranslationConfig }) {
  modelTest = useCapabilityTest(config, "chat");
  return null;
}

let settings: LoadedTranslationConfig;
function Settings() {
  settings = useTranslationConfig();
  return null;
}

test("a second press doesn't test a model twice, and its verdict is remembered", async () => {
  vi.spyOn(console, "info").mockReturnValue();
  const study = await installStudy();
  study.model = {
    "Word:": { meaning: "害虫" },
    "Analyze these": { sentences: [{ translation: "一" }] },
    "Question:": "x",
  };
  const config = await getTranslationConfig();
  render(<Test config={config} />);
  let runs: Promise<unknown> = Promise.resolve();
  act(() => {
    runs = Promise.all([modelTest.run(), modelTest.run()]);
  });
  expect(modelTest.state).toBe("testing");
  await act(() => runs);
  expect([modelTest.state, capabilityVerdictOf(config.model), study.asked.length]).toEqual(["ok", "ok", 3]);
  await act(() => modelTest.run());
  expect(study.asked).toHaveLength(6);
  study.memory.close();
  vi.unstubAllGlobals();
});

test("settings that were saved meanwhile are there when they are asked for again", async () => {
  installMemoryPlatform();
  installMemoryObjectStore();
  const until = async (isSo: () => boolean) => {
    while (!isSo()) await act(() => new Promise((resolve) => setTimeout(resolve, 1)));
  };
  render(<Settings />);
  await until(() => !settings.loading);
  await saveTranslationConfig({ provider: "openai", apiKeys: {}, model: "gpt-4o" });
  act(() => settings.reload());
  await until(() => settings.config?.provider === "openai");
  vi.unstubAllGlobals();
});
