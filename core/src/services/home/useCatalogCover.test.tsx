// @vitest-environment happy-dom
import { act } from "react";
import { expect, test, vi } from "vitest";
import type { CatalogBook } from "#core/data/backend/records/catalog.ts";
import { render, settle } from "#design/testing/render.ts";
import { catalogCoverResolver, useCatalogCover } from "./catalogCovers.ts";

let shown: string | null;
let onError: () => void;
function Card({ book }: { book: CatalogBook }) {
  ({ coverUrl: shown, onError } = useCatalogCover(book));
  return null;
}

test("a card has the picture of its own book, whichever arrives first", async () => {
  const pictures = { a: Promise.withResolvers<string>(), b: Promise.withResolvers<string>() };
  // Only "a" and "b" wait for the test. Any other id gets its picture at once, so the card can
  // start with "c.jpg" already on show.
  vi.spyOn(catalogCoverResolver(), "resolve").mockImplementation(
    async ({ id }) => pictures[id as "a" | "b"]?.promise ?? `${id}.jpg`,
  );
  const [first, second] = ["a", "b"].map((id) => ({ id }) as CatalogBook) as [CatalogBook, CatalogBook];
  const { rerender } = render(<Card book={{ id: "c" } as CatalogBook} />);
  await settle();
  expect(shown).toBe("c.jpg");
  rerender(<Card book={first} />);
  // Checked without settling first: the old picture has to be gone as soon as the card gets
  // another book, not only once the new picture arrives.
  expect(shown).toBeNull();
  rerender(<Card book={second} />);
  // The late picture of "a" must not replace that of "b".
  for (const id of ["b", "a"] as const) {
    pictures[id].resolve(`${id}.jpg`);
    await settle();
  }
  expect(shown).toBe("b.jpg");
  // A cover whose picture can't be loaded is drawn.
  act(onError);
  expect(shown).toBeNull();
});
