// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { platform } from "./platform.ts";

test("before a host has installed its own, the platform is that of any page", () => {
  const moved = vi.fn();
  addEventListener("popstate", moved, { once: true });
  platform.navigate("/login");
  expect([location.pathname, moved.mock.calls.length]).toEqual(["/login", 1]);
  platform.storage.set("key", "");
  expect(platform.storage.get("key")).toBe("");
  platform.storage.remove("key");
  expect(platform.storage.get("key")).toBeNull();
  platform.setTheme("dark");
  expect([document.documentElement.dataset.theme, platform.installed]).toEqual(["dark", false]);
});
