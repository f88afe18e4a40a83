// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { byTestId, click, render, type } from "../testing/render.ts";
import { type CapabilityState, CapabilityTest } from "./CapabilityTest.tsx";
import { KeyField, PlainKeyField } from "./KeyField.tsx";
import { OnboardingSteps } from "./OnboardingSteps.tsx";

// One input is looked at under three sets of props, covering both ways in which it gets its name.
test("a field says what it is for, by its label or by its placeholder, and shows a secret only when asked to", () => {
  // Looks the input up afresh each time, because the last rerender swaps the component and with it
  // the element.
  const field = () => document.querySelector("input")!;
  // Prefers the text of a linked label, which also proves that htmlFor and id match, and only then
  // reads aria-label.
  const name = () => field().labels?.[0]?.textContent ?? field().getAttribute("aria-label");
  const onChange = () => {};
  const { rerender } = render(<KeyField value="gsk-1" onChange={onChange} placeholder="Paste the key" />);
  expect([name(), field().type]).toEqual(["Paste the key", "password"]);
  rerender(<KeyField value="gsk-1" onChange={onChange} placeholder="Paste the key" label="Key" visible />);
  // The null matters: once there is a visible label, the placeholder must no longer be set as
  // aria-label, which would override it.
  expect([name(), field().getAttribute("aria-label"), field().type]).toEqual(["Key", null, "text"]);
  rerender(<PlainKeyField value="" onChange={onChange} label="Address" />);
  expect([name(), field().type]).toEqual(["Address", "text"]);
});

// The component stays mounted while its state changes, as it would during a real run.
test("a model that is being tested isn't tested again, and only a good one is praised", () => {
  const onRun = vi.fn();
  const { rerender } = render(null);
  // Renders a state, clicks the run button, then reports the note, the busy mark and the clicks
  // passed on so far.
  const noteIn = (state: CapabilityState) => {
    rerender(<CapabilityTest state={state} runLabel="Test" okNote="All is well" note="Not yet" onRun={onRun} />);
    const button = byTestId("capability-run");
    click(button);
    return [byTestId("capability-note").textContent, button.getAttribute("aria-busy"), onRun.mock.calls.length];
  };
  // The counts add up across the calls, since they share one mock. The second row stays at 1
  // because the click during testing isn't passed on.
  expect([noteIn("idle"), noteIn("testing"), noteIn("ok"), noteIn("weak")]).toEqual([
    ["Not yet", null, 1],
    ["Not yet", "true", 1],
    ["All is well", null, 2],
    ["Not yet", null, 3],
  ]);
});

test("the step with the key takes one, tests the model, and says how that stands in the reader's language", () => {
  const [onKeyInput, onKeyPaste, onTestRun, onFailAction] = [vi.fn(), vi.fn(), vi.fn(), vi.fn()];
  // Label and verdict differ in language from the fixed verdict word, so a leak of the latter
  // would show.
  const probe = { label: "Wörter", feature: "Nachschlagen", ask: "Wald?", raw: "A forest." };
  const texts = { keyPasteLabel: "Einfügen", advice: "Es antwortet nicht.", failCta: "Ein anderes" };
  const step = (testState: CapabilityState) => (
    <OnboardingSteps
      step={3}
      {...{ ...texts, onKeyInput, onKeyPaste, onTestRun, onFailAction, testState }}
      testProbes={[{ ...probe, verdict: "Weak", verdictLabel: "Schwach" }]}
    />
  );
  const { rerender } = render(step("weak"));
  // The text of all the parts runs together, and it ends in Schwach, the label, not in Weak.
  expect(byTestId("capability-probe").textContent).toBe("WörterNachschlagenWald?A forest.Schwach");
  type(byTestId<HTMLInputElement>("onboarding-key-input"), "sk-Ab1");
  expect(onKeyInput.mock.calls).toEqual([["sk-Ab1"]]);
  const buttons = [...document.querySelectorAll("button")];
  // These two buttons carry no test id, so they are found by their text.
  for (const label of ["Einfügen", "Ein anderes"]) click(buttons.find(({ textContent }) => textContent === label)!);
  click(byTestId("capability-run"));
  expect([onKeyPaste, onFailAction, onTestRun].map(({ mock }) => mock.calls.length)).toEqual([1, 1, 1]);
  rerender(step("testing"));
  expect(byTestId("capability-run").getAttribute("aria-busy")).toBe("true");
});
