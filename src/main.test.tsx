// @vitest-environment happy-dom
import { act } from "react";
import { beforeEach, expect, test, vi } from "vitest";
import { setSessionProvider } from "#core/base/registry/sessionProvider.ts";
import type { AuthUser } from "#core/data/backend/AuthApi.ts";
import { useAuthStore } from "#core/session/useAuthStore.ts";
import { desktopSessionProvider, SESSION_TOKEN_KEY } from "./adapters/desktopSessionProvider.ts";

const done = vi.hoisted(() => [] as string[]);
const screenCode = vi.hoisted(() => Promise.withResolvers<void>());
vi.mock("./boot.ts", () => ({ localeReady: Promise.resolve() }));
vi.mock("./router.tsx", async () => {
  const { createMemoryRouter } = await import("react-router");
  return {
    appRouter: createMemoryRouter([{ path: "*", element: "the shelf" }]),
    loadScreenAhead(path: string) {
      done.push(`${path} loaded ahead`);
      return screenCode.promise;
    },
  };
});
const fonts = vi.hoisted(() => Promise.withResolvers<void>());
vi.mock("#design/foundations/loadFonts.ts", () => ({ loadFonts: () => fonts.promise }));
vi.mock("#core/study/llm/local/syncLocalLlmConfig.ts", () => ({
  syncLocalLlmConfig: async () => done.push("models of this computer looked for"),
}));

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
beforeEach(() => done.splice(0));

test("a start shows the program and asks who is there; each new reader finds the models of this computer", async () => {
  document.body.innerHTML = '<div id="root"></div>';
  localStorage.setItem("corvane-theme", "dark");
  localStorage.setItem(SESSION_TOKEN_KEY, "Ida's");
  setSessionProvider(desktopSessionProvider);
  useAuthStore.setState({ user: null, fetchUser: async () => void done.push("asked who is there") });
  await act(async () => import("./main.tsx"));
  for (const arrives of [screenCode, fonts]) {
    expect(document.body.textContent).toBe("");
    await act(async () => arrives.resolve());
  }
  await vi.waitFor(() => expect(document.body.textContent).toBe("the shelf"));
  // Whatever is shown, a book can be heard.
  expect(document.querySelectorAll("audio")).toHaveLength(1);
  expect(document.documentElement.dataset.theme).toBe("dark");
  expect(done.splice(0)).toEqual(["/ loaded ahead", "asked who is there"]);

  const signIn = async (id: string) => {
    act(() => useAuthStore.setState({ user: { id } as AuthUser }));
    await vi.dynamicImportSettled();
    return done.splice(0).length;
  };
  expect([await signIn("ida"), await signIn("ida"), await signIn("ben")]).toEqual([1, 0, 1]);
});
