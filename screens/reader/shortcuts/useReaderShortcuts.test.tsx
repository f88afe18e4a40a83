// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { setInteractionMode } from "#core/reader/useInteractionModeStore.ts";
import { useReaderShortcuts } from "./useReaderShortcuts.ts";

const turn = vi.fn();
const search = vi.fn();

const SHORTCUTS = [
  { key: "ArrowRight", run: turn },
  { key: "Mod+f", run: search },
];

function Reader() {
  useReaderShortcuts(SHORTCUTS);
  return <input />;
}

const root = createRoot(document.body.appendChild(document.createElement("div")));
beforeAll(() => {
  vi.stubGlobal("IS_REACT_ACT_ENVIRONMENT", true);
  vi.spyOn(console, "info").mockReturnValue();
  act(() => root.render(<Reader />));
});
afterAll(() => act(() => root.unmount()));

test.each<[string, KeyboardEventInit, string, { turned: number; searched: number }]>([
  ["an arrow", { key: "ArrowRight" }, "body", { turned: 1, searched: 0 }],
  ["an arrow with Ctrl", { key: "ArrowRight", ctrlKey: true }, "body", { turned: 1, searched: 0 }],
  ["an arrow with Alt", { key: "ArrowRight", altKey: true }, "body", { turned: 0, searched: 0 }],
  ["an arrow in a text field", { key: "ArrowRight" }, "input", { turned: 0, searched: 0 }],
  ["Cmd+F in a text field", { key: "F", metaKey: true }, "input", { turned: 0, searched: 1 }],
  ["a plain F", { key: "f" }, "body", { turned: 0, searched: 0 }],
  ["an arrow under a dialog", { key: "ArrowRight" }, "[aria-modal]", { turned: 0, searched: 0 }],
])("%s", (_name, key, target, { turned, searched }) => {
  vi.clearAllMocks();
  const dialog = document.createElement("div");
  dialog.setAttribute("aria-modal", "true");
  if (target === "[aria-modal]") document.body.append(dialog);
  const press = () => {
    const event = new KeyboardEvent("keydown", { ...key, bubbles: true, cancelable: true });
    document.querySelector(target)?.dispatchEvent(event);
    return event.defaultPrevented;
  };
  expect(press()).toBe(turned + searched > 0);
  setInteractionMode("ink", "test");
  expect(press()).toBe(false);
  setInteractionMode("reading", "test");
  dialog.remove();
  expect([turn.mock.calls.length, search.mock.calls.length]).toEqual([turned, searched]);
});

test("a key that a menu has used turns no page", () => {
  vi.clearAllMocks();
  const event = new KeyboardEvent("keydown", { key: "ArrowRight", bubbles: true, cancelable: true });
  event.preventDefault();
  document.body.dispatchEvent(event);
  expect(turn).not.toHaveBeenCalled();
});
