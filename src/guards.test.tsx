// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { createMemoryRouter } from "react-router";
import { RouterProvider } from "react-router/dom";
import { expect, test } from "vitest";
import { useAuthStore } from "#core/session/useAuthStore.ts";
import { RequireAuth } from "./guards.tsx";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

test("who isn't signed in is led to the login, which learns what they wanted", async () => {
  useAuthStore.setState({ user: null, loading: false });
  const routes = [
    { path: "/read/:bookId", element: <RequireAuth>a book</RequireAuth> },
    { path: "/login", element: <main /> },
  ];
  const router = createMemoryRouter(routes, { initialEntries: ["/read/7?page=2"] });
  const root = createRoot(document.createElement("div"));
  await act(async () => root.render(<RouterProvider router={router} />));

  const { pathname, state } = router.state.location;
  expect([pathname, state?.from]).toMatchObject(["/login", { pathname: "/read/7", search: "?page=2" }]);
  await act(async () => root.unmount());
});
