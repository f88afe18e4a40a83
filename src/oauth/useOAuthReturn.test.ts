// @vitest-environment happy-dom
import { createHash } from "node:crypto";
import { act, createElement } from "react";
import { createRoot } from "react-dom/client";
import { afterEach, expect, test, vi } from "vitest";
import { loadMessages } from "#core/base/locale/messages.ts";
import type { Translate } from "#core/base/locale/translate.ts";
import { setApiOrigin } from "#core/base/registry/apiOrigin.ts";
import { platform } from "#core/base/registry/platform.ts";
import { setSource } from "#core/base/registry/source.ts";
import { useOAuthNotice } from "#core/session/oauth/oauthNotice.ts";
import { signInVerifier } from "#core/session/oauth/signInVerifier.ts";
import { startOAuth } from "#core/session/oauth/startOAuth.ts";
import { useOAuthReturn } from "./useOAuthReturn.ts";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
afterEach(() => vi.unstubAllGlobals());

const exchanged: string[] = [];
async function exchange(userId: string, _secret: string, t: Translate): Promise<string | null> {
  exchanged.push(userId);
  return userId === "early" ? null : t("common.close");
}

function Screen() {
  useOAuthReturn(exchange);
  return useOAuthNotice();
}

test("a failed return shows on the login screen until the next sign-in begins", async () => {
  await loadMessages("en");
  const listeners = new Set<(link: string) => void>();
  const started: string[] = [];
  const waiting = ["corvane://oauth?userId=early&secret=s"];
  vi.stubGlobal("corvane", {
    oauth: {
      start: async (url: string) => void started.push(url),
      pending: async () => waiting.pop() ?? null,
      onReturn: (callback: (link: string) => void) => {
        listeners.add(callback);
        return () => listeners.delete(callback);
      },
    },
  });
  const element = document.createElement("div");
  const root = createRoot(element);
  const push = (link: string) => act(async () => listeners.forEach((listener) => void listener(link)));

  await act(async () => root.render(createElement(Screen)));
  expect([exchanged, element.textContent, location.pathname]).toEqual([["early"], "", "/"]);

  await push("corvane://oauth?userId=late&secret=s");
  expect([exchanged, element.textContent, location.pathname]).toEqual([["early", "late"], "Close", "/login"]);

  for (const part of ["userId=late&secret=", "secret=s"]) await push(`corvane://oauth?${part}`);
  expect(exchanged).toHaveLength(2);
  expect(element.textContent).toBe("Google sign-in didn’t finish. Please try again.");

  setApiOrigin("https://books.example");
  setSource("desktop");
  await act(() => startOAuth("google"));
  // Others may read this address: it tells only the digest of what the exchange will show.
  const challenge = createHash("sha256").update(signInVerifier()).digest("hex");
  expect(started).toEqual([`https://books.example/api/v1/auth/oauth/google?client=desktop&challenge=${challenge}`]);
  expect(element.textContent).toBe("");
  // Without an origin of its own, the backend is that of the page.
  setApiOrigin("");
  await act(() => startOAuth("google"));
  expect(started[1]).toBe(started[0]?.replace("https://books.example", platform.origin));

  await act(async () => root.unmount());
  expect(listeners.size).toBe(0);
});
