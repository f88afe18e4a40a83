// @vitest-environment happy-dom
import { act } from "react";
import { createMemoryRouter } from "react-router";
import { RouterProvider } from "react-router/dom";
import { beforeEach, expect, test, vi } from "vitest";
import type { AuthUser } from "#core/data/backend/AuthApi.ts";
import { useAuthStore } from "#core/session/useAuthStore.ts";
import { render } from "#design/testing/render.ts";
import { GuestOnly, RequireAuth } from "./guards.tsx";

const reader = (id: string) => ({ id }) as AuthUser;

const routes = [
  { path: "/", element: <RequireAuth>the shelf</RequireAuth> },
  { path: "/read/:bookId", element: <RequireAuth>a book</RequireAuth> },
  { path: "/login", element: <GuestOnly>the login</GuestOnly> },
];

beforeEach(() => {
  useAuthStore.setState({ fetchUser: vi.fn() });
  history.replaceState({}, "");
});

async function open(path: string) {
  const router = createMemoryRouter(routes, { initialEntries: [path] });
  await act(async () => render(<RouterProvider router={router} />));
  return { router, address: () => router.state.location.pathname, shown: () => document.body.textContent };
}

test("who isn't signed in is led to the login, which learns what they wanted", async () => {
  useAuthStore.setState({ user: null, loading: false });
  const { router } = await open("/read/7?page=2");
  const { pathname, state } = router.state.location;
  expect([pathname, state?.from]).toMatchObject(["/login", { pathname: "/read/7", search: "?page=2" }]);
  // A new entry of the history would have the back button lead there again and again.
  expect(router.state.historyAction).toBe("REPLACE");
});

test.each([
  ["/read/7", reader("ida"), "a book"],
  ["/read/7", null, "the login"],
  ["/login", reader("ida"), "the shelf"],
])("%s shows nothing until it is known who is there", async (path, user, text) => {
  useAuthStore.setState({ user: null, loading: true });
  const { address, shown } = await open(path);
  expect([address(), shown()]).toEqual([path, ""]);
  expect(useAuthStore.getState().fetchUser).toHaveBeenCalled();
  act(() => useAuthStore.setState({ user, loading: false }));
  expect(shown()).toBe(text);
});

test("the address of whoever was here before leads home", async () => {
  useAuthStore.setState({ user: reader("ida"), loading: false });
  // The router keeps a state of its own in the history.
  history.replaceState({ idx: 3 }, "");
  const { router } = await open("/read/7");
  expect(history.state).toEqual({ idx: 3, reader: "ida" });
  history.replaceState({ idx: 4 }, "");
  await act(() => router.navigate("/read/8"));
  expect(history.state).toEqual({ idx: 4, reader: "ida" });
  useAuthStore.setState({ user: reader("ben") });
  expect((await open("/read/7")).address()).toBe("/");
});
