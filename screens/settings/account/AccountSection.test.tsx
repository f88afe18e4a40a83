// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { platform, setPlatform } from "#core/base/registry/platform.ts";
import { installSecureDisk } from "#core/base/registry/testing/secureDisk.ts";
import { currentTourStepKey } from "#core/home/tour/tourState.ts";
import { useAuthStore } from "#core/session/useAuthStore.ts";
import { saveTranslationConfig } from "#core/study/llm/config/translationConfig.ts";
import { byTestId, click, settle } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { AccountSection } from "./AccountSection.tsx";

test("each row of an account leads where it says, and its keys can be left again", async () => {
  installSecureDisk();
  const navigate = vi.fn();
  setPlatform({ ...platform, navigate });
  const logout = vi.fn(async () => {});
  useAuthStore.setState({ user: { id: "ann" } as never, logout });
  await saveTranslationConfig({ provider: "groq", model: "", apiKeys: {} });
  await showScreen(<AccountSection />);
  const row = (name: string) =>
    [...document.querySelectorAll("button")].find(({ textContent }) => textContent?.startsWith(name))!;

  expect(row("Reading language").textContent).toContain("English");
  click(row("Reading language"));
  click(row("Replay the tour"));
  expect([navigate.mock.lastCall, currentTourStepKey()]).toEqual([["/settings#language"], "shelf"]);
  click(row("Manage API keys"));
  await settle();
  click(row("Set up"));
  expect(navigate.mock.lastCall).toEqual(["/settings#ai"]);
  click(byTestId("account-manage-back"));
  click(row("Sign out"));
  expect(logout).toHaveBeenCalledOnce();
});

test("an account has no name and no way to delete it until it is known", async () => {
  useAuthStore.setState({ user: null });
  await showScreen(<AccountSection />);
  expect([document.body.textContent, document.querySelectorAll("button")]).toEqual([
    "",
    expect.objectContaining({ length: 0 }),
  ]);
});

test.each([true, false])("an address is called verified once it is: %s", async (emailVerified) => {
  useAuthStore.setState({ user: { id: "ann", email: "ann@example.com", emailVerified } as never });
  await showScreen(<AccountSection />);
  expect(byTestId("settings-account-email").textContent).toBe("ann@example.com");
  expect(document.querySelectorAll("[data-testid=settings-account-verified]")).toHaveLength(emailVerified ? 1 : 0);
});
