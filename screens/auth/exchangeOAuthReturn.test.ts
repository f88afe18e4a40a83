import { beforeEach, expect, test, vi } from "vitest";
import { installMemoryPlatform, type MemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import { setRepositories } from "#core/data/repositories.ts";
import { currentTourStepKey } from "#core/home/tour/tourState.ts";
import { signInVerifier } from "#core/session/oauth/signInVerifier.ts";
import { useAuthStore } from "#core/session/useAuthStore.ts";
import { exchangeOAuthReturn } from "./exchangeOAuthReturn.ts";

const exchangeOAuthToken = vi.fn();
let platform: MemoryPlatform;

beforeEach(() => {
  for (const level of ["info", "error"] as const) vi.spyOn(console, level).mockReturnValue();
  platform = installMemoryPlatform();
  setRepositories({ auth: { exchangeOAuthToken } as never });
  vi.spyOn(useAuthStore.getState(), "sessionChanged").mockResolvedValue();
});

test.each([
  ["a new account", { ok: true, newAccount: true }, null, "shelf"],
  ["a known account", { ok: true, newAccount: false }, null, null],
  ["a refusal", { ok: false, status: 401, body: "" }, "login.providerFailed", null],
  ["no answer", new TypeError("Failed to fetch"), "login.networkError", null],
])("the way back from a provider with %s", async (_what, answer, message, tourStep) => {
  if (answer instanceof Error) exchangeOAuthToken.mockRejectedValueOnce(answer);
  else exchangeOAuthToken.mockResolvedValueOnce(answer);
  expect(await exchangeOAuthReturn("u1", "s", (key) => key)).toBe(message);
  expect([platform.visited, currentTourStepKey()]).toEqual([message === null ? ["/"] : [], tourStep]);
  // The exchange also needs a secret of this computer: the link alone may have been read by others.
  expect(exchangeOAuthToken.mock.lastCall).toEqual(["u1", "s", signInVerifier()]);
});
