// @vitest-environment happy-dom
import { act } from "react";
import { MemoryRouter } from "react-router";
import { expect, test, vi } from "vitest";
import { setUrlLocationHook } from "#core/base/registry/urlLocation.ts";
import { setRepositories } from "#core/data/repositories.ts";
import { useAuthStore } from "#core/session/useAuthStore.ts";
import { render, settle } from "#design/testing/render.ts";
import { useRouterUrlLocation } from "#src/adapters/useRouterUrlLocation.ts";
import { useBookShelf } from "./useBookShelf.ts";

function Shelf() {
  useBookShelf();
  return null;
}

test("a shelf that was shown offline catches up when the line is back", async () => {
  vi.spyOn(console, "info").mockReturnValue();
  setUrlLocationHook(useRouterUrlLocation);
  useAuthStore.setState({ user: { id: "ann" } as never, loading: false });
  const loadShelf = vi.fn(async () => ({ books: [], total: 0, languageCounts: [], trouble: "offline" }));
  setRepositories({ books: { loadShelf, readShelf: async () => undefined } as never });
  render(
    <MemoryRouter>
      <Shelf />
    </MemoryRouter>,
  );
  await settle();
  const before = loadShelf.mock.calls.length;
  act(() => void window.dispatchEvent(new Event("online")));
  await settle();
  expect(loadShelf).toHaveBeenCalledTimes(before + 1);
});
