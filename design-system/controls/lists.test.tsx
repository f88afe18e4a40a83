// @vitest-environment happy-dom
import type { ReactElement } from "react";
import { expect, test, vi } from "vitest";
import { SettingsControls } from "../settings/SettingsControls.tsx";
import { byTestId, click, pointer, press, render } from "../testing/render.ts";
import { IconDropdown } from "./IconDropdown.tsx";
import { LocaleSwitcher } from "./LocaleSwitcher.tsx";

/**
 * Each entry repeats its id as value, name and label, so that one array fits all three list
 * components.
 */
const languages = ["en", "de", "fr"].map((id) => ({ id, value: id, name: id, label: id }));

// The last string is the test id of the button that opens the list. LocaleSwitcher is given no
// testId, so its row names one of its own.
test.each<[string, (onChange: (id: string) => void) => ReactElement, string]>([
  [
    "filter",
    (onChange) => <IconDropdown testId="list" label="" options={languages} value="de" onChange={onChange} />,
    "list",
  ],
  [
    "setting",
    (onChange) => <SettingsControls testId="list" label="" options={languages} value="de" onChange={onChange} />,
    "list",
  ],
  [
    "language of the program",
    (onChange) => <LocaleSwitcher options={languages} current="de" onChange={onChange} />,
    "locale-switcher-trigger",
  ],
])("the list of a %s opens, is walked through, and goes in every way that a list does", (_what, list, trigger) => {
  const onChange = vi.fn();
  render(list(onChange));
  const button = byTestId(trigger);
  const options = () => [...document.querySelectorAll<HTMLElement>("[role=option]")];
  // Focus is set by hand because a dispatched click doesn't move it, and each round ends by
  // expecting it back on the button.
  const open = () => {
    button.focus();
    click(button);
    return options().map((option) => option.getAttribute("aria-selected"));
  };
  // A press outside while the list is still closed must neither open it nor break it.
  pointer(document.body, "pointerdown", 0, 0);
  expect([options(), button.textContent]).toEqual([[], expect.stringContaining("de")]);

  // The four ways run one after the other on the same rendered list, so each also proves that the
  // list opens again after the one before.
  const ways = {
    escape: () => press(document.activeElement!, "Escape"),
    beside: () => pointer(document.body, "pointerdown", 0, 0),
    button: () => click(button),
    choice: () => click(options()[2]!),
  };
  for (const [way, close] of Object.entries(ways)) {
    expect(open(), way).toEqual(["false", "true", "false"]);
    // ArrowUp goes to the last option, index 2, and not to the one before the selected "de".
    press(button, "ArrowUp");
    expect(document.activeElement, way).toBe(options()[2]);
    close();
    expect([options(), document.activeElement], way).toEqual([[], button]);
  }
  // Of four rounds, just the choice reports a value. The value prop stays "de", which is why
  // open() expects the same flags in each round.
  expect(onChange.mock.calls).toEqual([["fr"]]);
});

test("a list whose owner keeps it open or closed asks for that", () => {
  const [onToggle, onChange] = [vi.fn(), vi.fn()];
  const list = (open: boolean) => (
    <IconDropdown
      {...{ testId: "list", label: "", options: languages, value: "de" }}
      open={open}
      onToggle={onToggle}
      onChange={onChange}
    />
  );
  const { rerender } = render(list(false));
  click(byTestId("list"));
  // The click only asks: onToggle ran once, but no option shows while open is still false.
  expect([onToggle.mock.calls.length, document.querySelector("[role=option]")]).toEqual([1, null]);
  rerender(list(true));
  click(byTestId("list-option-fr"));
  // A choice asks for the toggle too, which makes two calls, and reports "fr" once.
  expect([onToggle.mock.calls.length, onChange.mock.calls]).toEqual([2, [["fr"]]]);
});
