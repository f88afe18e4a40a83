// @vitest-environment happy-dom
import { act } from "react";
import { expect, test, vi } from "vitest";
import { render } from "#design/testing/render.ts";
import { installStudy } from "../../testing/installStudy.ts";
import { getTranslationConfig } from "../config/translationConfig.ts";
import type { TranslationConfig } from "../types.ts";
import { capabilityVerdictOf } from "./capabilityVerdicts.ts";
import { type CapabilityTestRun, useCapabilityTest } from "./useCapabilityTest.ts";

let modelTest: CapabilityTestRun;
function Test({ config }: { config: TranslationConfig }) {
  modelTest = useCapabilityTest(config, "chat");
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
