// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { byTestId, click, render } from "../testing/render.ts";
import { type CapabilityState, CapabilityTest } from "./CapabilityTest.tsx";
import { KeyField, PlainKeyField } from "./KeyField.tsx";
import { OnboardingSteps } from "./OnboardingSteps.tsx";

test("a field says what it is for, by its label or by its placeholder, and shows a secret only when asked to", () => {
  const field = () => document.querySelector("input")!;
  const name = () => field().labels?.[0]?.textContent ?? field().getAttribute("aria-label");
  const onChange = () => {};
  const { rerender } = render(<KeyField value="gsk-1" onChange={onChange} placeholder="Paste the key" />);
  expect([name(), field().type]).toEqual(["Paste the key", "password"]);
  rerender(<KeyField value="gsk-1" onChange={onChange} placeholder="Paste the key" label="Key" visible />);
  expect([name(), field().getAttribute("aria-label"), field().type]).toEqual(["Key", null, "text"]);
  rerender(<PlainKeyField value="" onChange={onChange} label="Address" />);
  expect([name(), field().type]).toEqual(["Address", "text"]);
});

test("a model that is being tested isn't tested again, and only a good one is praised", () => {
  const onRun = vi.fn();
  const { rerender } = render(null);
  const noteIn = (state: CapabilityState) => {
    rerender(<CapabilityTest state={state} runLabel="Test" okNote="All is well" note="Not yet" onRun={onRun} />);
    const button = byTestId("capability-run");
    click(button);
    return [byTestId("capability-note").textContent, button.getAttribute("aria-busy"), onRun.mock.calls.length];
  };
  expect([noteIn("idle"), noteIn("testing"), noteIn("ok"), noteIn("weak")]).toEqual([
    ["Not yet", null, 1],
    ["Not yet", "true", 1],
    ["All is well", null, 2],
    ["Not yet", null, 3],
  ]);
});

test("a key can be pasted, and another model chosen where this one has failed", () => {
  const [onKeyPaste, onFailAction] = [vi.fn(), vi.fn()];
  const texts = { keyPasteLabel: "Paste", advice: "It doesn't answer.", failCta: "Choose another" };
  render(<OnboardingSteps step={3} {...texts} {...{ onKeyPaste, onFailAction }} />);
  const buttons = [...document.querySelectorAll("button")];
  for (const label of ["Paste", "Choose another"]) click(buttons.find(({ textContent }) => textContent === label)!);
  expect([onKeyPaste.mock.calls.length, onFailAction.mock.calls.length]).toEqual([1, 1]);
});

test("the step with the key shows how the model's test stands, with whatever it answered", () => {
  const testProbes = [{ label: "Words", feature: "Look-up", ask: "What is a Wald?", raw: "A forest." }];
  render(<OnboardingSteps step={3} testState="testing" testProbes={testProbes} />);
  expect(byTestId("capability-run").getAttribute("aria-busy")).toBe("true");
  expect(byTestId("capability-probe").textContent).toBe("WordsLook-upWhat is a Wald?A forest.");
});
