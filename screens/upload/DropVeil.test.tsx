// @vitest-environment happy-dom
import { act } from "react";
import { expect, test, vi } from "vitest";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { DropVeil } from "./DropVeil.tsx";

test("a file can be dropped anywhere, which is said while one is above the window; other things pass through", async () => {
  const onFile = vi.fn();
  await showScreen(<DropVeil onFile={onFile} />);
  const isTaken = (kind: string, types: string[], relatedTarget: Element | null = null) => {
    const event = new Event(kind, { bubbles: true, cancelable: true });
    act(
      () =>
        void window.dispatchEvent(Object.assign(event, { relatedTarget, dataTransfer: { types, files: ["book"] } })),
    );
    return event.defaultPrevented;
  };
  const isSaid = () => document.querySelector("[data-testid=drop-veil]") !== null;
  expect([isTaken("dragenter", ["text/plain"]), isTaken("drop", ["text/plain"]), isSaid()]).toEqual([
    false,
    false,
    false,
  ]);
  expect([isTaken("dragover", ["Files"]), isSaid()]).toEqual([true, true]);
  isTaken("dragleave", ["Files"], document.body);
  expect(isSaid()).toBe(true);
  isTaken("dragleave", ["Files"]);
  expect(isSaid()).toBe(false);
  expect([isTaken("drop", ["Files"]), onFile.mock.calls]).toEqual([true, [["book"]]]);
});
