// @vitest-environment happy-dom
import { act } from "react";
import { expect, test, vi } from "vitest";
import { click } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { UpdateIndicator } from "./UpdateIndicator.tsx";

test("a newer version is shown once it is known of, and the way leads to it", async () => {
  const answer = Promise.withResolvers<object>();
  vi.stubGlobal("corvane", { updater: { check: () => answer.promise } });
  const shown = await showScreen(<UpdateIndicator />);
  const button = () => document.querySelector<HTMLElement>("[data-instance=sidebar-update-indicator]");
  expect(button()).toBeNull();
  await act(async () => answer.resolve({ available: true, version: "2.0.0" }));
  click(button()!);
  expect([shown.address, shown.hash]).toEqual(["/settings", "#updater"]);
});
