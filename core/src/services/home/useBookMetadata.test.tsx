// @vitest-environment happy-dom
import { expect, test } from "vitest";
import type { BookDetail } from "#core/data/backend/records/books.ts";
import { setRepositories } from "#core/data/repositories.ts";
import { render, settle } from "#design/testing/render.ts";
import { type BookMetadata, useBookMetadata } from "./bookMetadata.ts";

let metadata: BookMetadata;
function Details({ id }: { id: string }) {
  metadata = useBookMetadata(id);
  return null;
}

test("the details are those of the book that was opened last, whichever arrives first", async () => {
  // Both answers are held open, so that the test decides in which order they arrive.
  const answers = { a: Promise.withResolvers<BookDetail>(), b: Promise.withResolvers<BookDetail>() };
  setRepositories({ books: { loadDetail: (id: "a" | "b") => answers[id].promise } as never });
  const { rerender } = render(<Details id="a" />);
  rerender(<Details id="b" />);
  // The answer for "a" comes last, though its book has been left: a hook that took each answer as
  // it came would end up showing "a".
  for (const id of ["b", "a"] as const) {
    answers[id].resolve({ book: { id } as BookDetail["book"], toc: [], progress: null });
    await settle();
  }
  expect(metadata).toMatchObject({ status: "ready", book: { id: "b" } });
});

test("an edit that is confirmed once another book is open changes nothing there", async () => {
  const saved = Promise.withResolvers<void>();
  const loadDetail = async (id: string) => ({ book: { id, title: id }, toc: [], progress: null });
  setRepositories({ books: { loadDetail, updateMetadata: () => saved.promise } as never });
  const { rerender } = render(<Details id="a" />);
  await settle();
  // Not awaited yet, since the edit can't settle before saved is resolved further down, when "b"
  // is already open.
  const edited = metadata.applyEdit({ title: "Neu" });
  rerender(<Details id="b" />);
  await settle();
  saved.resolve();
  await edited;
  await settle();
  // loadDetail uses the id as the title, so a title of "b" proves that "Neu" wasn't written over
  // the other book.
  expect(metadata.book).toMatchObject({ id: "b", title: "b" });
});
