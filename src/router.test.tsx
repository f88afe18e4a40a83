// @vitest-environment happy-dom
import { act } from "react";
import { RouterProvider } from "react-router/dom";
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { loadMessages } from "#core/base/locale/messages.ts";
import type { AuthUser } from "#core/data/backend/AuthApi.ts";
import { queueTour } from "#core/home/tour/tourState.ts";
import { useReadingPrefsStore } from "#core/reader/preferences/useReadingPrefsStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { forgetPersonalState } from "#core/session/onPersonLeaves.ts";
import { useAuthStore } from "#core/session/useAuthStore.ts";
import { render } from "#design/testing/render.ts";
import { appRouter } from "./router.tsx";

vi.mock("#screens/review/ReviewScreen.tsx", () => ({
  ReviewScreen() {
    throw new Error("a slip");
  },
}));

vi.mock("#screens/home/HomeScreen.tsx", () => ({ HomeScreen: () => "the shelf" }));
vi.mock("#screens/tour/Tour.tsx", () => ({ Tour: () => "the tour" }));

const load = vi.fn(async () => {});

beforeAll(() => loadMessages("en"));
beforeEach(() => {
  useAuthStore.setState({ user: null, loading: false, fetchUser: vi.fn() });
  useReadingPrefsStore.setState({ status: "idle", load });
});

async function open(path: string): Promise<string> {
  await act(async () => appRouter.navigate(path));
  render(<RouterProvider router={appRouter} />);
  await act(async () => {});
  return appRouter.state.location.pathname;
}

test("without a session only what leads in is shown", async () => {
  const inside = ["/", "/read/7", "/vocabulary", "/vocabulary/7", "/review", "/onboarding", "/settings", "/voices"];
  for (const path of [...inside, "/books/7/settings"]) expect([path, await open(path)]).toEqual([path, "/login"]);
  for (const path of ["/register", "/forgot-password", "/reset-password", "/nowhere"]) {
    expect(await open(path)).toBe(path);
  }
  expect(document.querySelector('[data-testid="lost-home"]')).not.toBeNull();
  expect(load).not.toHaveBeenCalled();
});

test("who is signed in already goes home from where others come in, but may ask for another password", async () => {
  useAuthStore.setState({ user: { id: "ida" } as AuthUser });
  for (const path of ["/login", "/register"]) expect([path, await open(path)]).toEqual([path, "/"]);
  for (const path of ["/forgot-password", "/reset-password"]) expect(await open(path)).toBe(path);
});

test("whatever is shown, the window hears of sign-ins that come back, and says what has gone wrong", async () => {
  const onReturn = vi.fn(() => () => {});
  vi.stubGlobal("corvane", { oauth: { onReturn, pending: async () => null } });
  await open("/login");
  expect(onReturn).toHaveBeenCalled();
  // Without a message, the toast's place is gone, so that it lies over no button.
  expect(document.querySelector(".app-toast-slot")).toBeNull();
  act(() => useReaderStore.getState().setToastMessage("The disk is full", "error"));
  expect(document.body.textContent).toContain("The disk is full");
  vi.unstubAllGlobals();
});

test("a new reader is shown around, above whatever screen", async () => {
  useAuthStore.setState({ user: { id: "ida" } as AuthUser });
  await open("/nowhere");
  expect(document.body.textContent).not.toContain("the tour");
  act(queueTour);
  await vi.waitFor(() => expect(document.body.textContent).toContain("the tour"));
  forgetPersonalState();
});

test("the window has its reader's colours and keeps standing around a broken screen", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  useAuthStore.setState({ user: { id: "ida" } as AuthUser });
  useReaderStore.setState({ theme: "dark" });
  await open("/review");
  await vi.waitFor(() => expect(document.querySelector('[data-testid="lost-home"]')).not.toBeNull());
  const frame = document.querySelector<HTMLElement>(".el-window");
  expect([frame?.dataset.paper, document.title, load.mock.calls.length]).toEqual([
    "night",
    expect.stringContaining("Corvane"),
    1,
  ]);
  const { prefs } = useReadingPrefsStore.getState();
  act(() => useReadingPrefsStore.setState({ prefs: { ...prefs, readerBgColorDark: "#102030" } }));
  expect(document.documentElement.style.getPropertyValue("--night-page")).toBe("#102030");
  expect(frame?.style.getPropertyValue("--open-paper")).toBe("#102030");
});

test("the page of a file has its addresses behind that of the file", async () => {
  const { happyDOM } = window as unknown as { happyDOM: { setURL(url: string): void } };
  happyDOM.setURL("file:///corvane/index.html");
  vi.resetModules();
  const { appRouter } = await import("./router.tsx");
  await act(async () => appRouter.navigate("/register"));
  expect(location.href).toBe("file:///corvane/index.html#/register");
});
