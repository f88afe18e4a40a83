// @vitest-environment happy-dom
import { act, Suspense } from "react";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import { lazyComponent } from "./lazyComponent.ts";

const Greeting = () => <p>Hello</p>;

test.each([
  ["at once when it was loaded ahead", true, "Hello"],
  ["with a substitute before it otherwise", false, "wait"],
])("a lazy component is drawn %s", async (_when, isLoadedAhead, shownFirst) => {
  vi.stubGlobal("IS_REACT_ACT_ENVIRONMENT", true);
  const Lazy = lazyComponent("Greeting", async () => ({ Greeting }));
  if (isLoadedAhead) await act(async () => Lazy.loadAhead());
  const container = document.createElement("div");
  const root = createRoot(container);
  const screen = (
    <Suspense fallback="wait">
      <Lazy />
    </Suspense>
  );
  act(() => root.render(screen));
  expect(container.textContent).toBe(shownFirst);
  await act(async () => {});
  expect(container.textContent).toBe("Hello");
  act(() => root.unmount());
});
