// @vitest-environment happy-dom
import { useState } from "react";
import { expect, test } from "vitest";
import { byTestId, click, pointer, press, render, settle } from "../testing/render.ts";
import { PageShell } from "./PageShell.tsx";

function Shelf() {
  const [books, setBooks] = useState(["a", "b", "c", "d", "e"]);
  const remove = (book: string) => {
    // As in a browser, what goes away loses the focus first.
    byTestId(book).blur();
    setBooks(books.filter((other) => other !== book));
  };
  return (
    <PageShell>
      {books.map((book) => (
        <p key={book}>
          {book === "e" ? (
            <input data-testid={book} onClick={() => remove(book)} />
          ) : (
            <button key={book} type="button" data-testid={book} onClick={() => remove(book)} />
          )}
        </p>
      ))}
    </PageShell>
  );
}

test("when something is deleted by key, its neighbour has the focus; not by mouse, nor for a field that was filled in", async () => {
  render(<Shelf />);
  const focusAfter = async (removed: string, use: (element: HTMLElement) => void) => {
    const element = byTestId(removed);
    element.focus();
    use(element);
    click(element);
    await settle();
    return (document.activeElement as HTMLElement).dataset.testid;
  };
  const byKey = (element: HTMLElement) => press(element, "Enter");
  expect(await focusAfter("e", byKey)).toBeUndefined();
  expect(await focusAfter("b", byKey)).toBe("c");
  expect(await focusAfter("d", byKey)).toBe("c");
  expect(await focusAfter("a", (element) => pointer(element, "pointerdown", 0, 0))).toBeUndefined();
});
