// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { createMemoryRouter } from "react-router";
import { RouterProvider } from "react-router/dom";
import { expect, test } from "vitest";
import type { UrlLocation } from "#core/base/registry/urlLocation.ts";
import { useRouterUrlLocation } from "./useRouterUrlLocation.ts";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

let shelf: UrlLocation | undefined;

function Shelf() {
  shelf = useRouterUrlLocation();
  return null;
}

test("a screen changes its address while it is shown, and nobody else's afterwards", async () => {
  const router = createMemoryRouter(
    [
      { path: "/", element: <Shelf /> },
      { path: "/read/:bookId", element: <main /> },
    ],
    { initialEntries: ["/?page=2&q=haus"] },
  );
  const address = () => router.state.location.pathname + router.state.location.search;
  const root = createRoot(document.createElement("div"));
  await act(async () => root.render(<RouterProvider router={router} />));

  await act(async () => shelf!.replace("/?page=3"));
  expect([address(), router.state.historyAction]).toEqual(["/?page=3", "REPLACE"]);
  await act(() => router.navigate("/read/1"));
  await act(async () => shelf!.replace("/"));
  expect(address()).toBe("/read/1");
  await act(async () => root.unmount());
});
