// @vitest-environment happy-dom
import { useState } from "react";
import { expect, test, vi } from "vitest";
import { byTestId, click, pointer, press, render, settle } from "../testing/render.ts";
import { EmptyState } from "./EmptyState.tsx";
import { PageHeading } from "./PageHeading.tsx";
import { PageShell } from "./PageShell.tsx";

/**
 * The book "e" is an input and the others are buttons, so one shelf covers both kinds of element.
 * Clicking a book deletes it.
 */
function Shelf({ all = ["first", "a", "b", "c", "d", "e"] }) {
  // `all` is only the initial state; what was deleted stays deleted for the rest of a test.
  const [books, setBooks] = useState(all);
  const remove = (book: string) => {
    // As in a browser, an element that goes away loses the focus first.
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
  // Focuses a book, runs `use` for the key or pointer press, then clicks to delete it. The order
  // matters, as the press just before the click is what tells a deletion by key from one by mouse.
  // `next` stands for an app that moves the focus itself before things settle.
  const focusAfter = async (removed: string, use: (element: HTMLElement) => void, next?: string) => {
    const element = byTestId(removed);
    element.focus();
    use(element);
    click(element);
    if (next) byTestId(next).focus();
    await settle();
    // The body has no test id, so undefined means that no book holds the focus.
    return (document.activeElement as HTMLElement).dataset.testid;
  };
  const byKey = (element: HTMLElement) => press(element, "Enter");
  // The expectations share one shelf and depend on their order. Removing "first" and "e" leaves a,
  // b, c, d. Removing "b" then passes the focus on to "c", and removing "d", which has nothing
  // after it, passes it back to "c".
  expect(await focusAfter("first", byKey, "d")).toBe("d");
  expect(await focusAfter("e", byKey)).toBeUndefined();
  expect(await focusAfter("b", byKey)).toBe("c");
  expect(await focusAfter("d", byKey)).toBe("c");
  // When an element only loses the focus, its neighbours don't get it.
  byTestId("a").focus();
  press(byTestId("a"), "Escape");
  // Nothing is clicked here, so "a" stays on the shelf and the focus has to stay on the body, even
  // though a key was pressed just before.
  byTestId("a").blur();
  await settle();
  expect(document.activeElement).toBe(document.body);
  expect(await focusAfter("a", (element) => pointer(element, "pointerdown", 0, 0))).toBeUndefined();
});

test("after the last one was deleted by key, the focus is still on the page", async () => {
  render(<Shelf all={["last"]} />);
  byTestId("last").focus();
  press(byTestId("last"), "Enter");
  // With a single book there is no neighbour left, so the shell itself has to take the focus.
  click(byTestId("last"));
  await settle();
  expect(document.activeElement).toBe(byTestId("page-shell"));
  // Only an element with a `tabindex` can be given the focus.
  expect(byTestId("page-shell").getAttribute("tabindex")).toBe("-1");
});

test("a page's head leads back, and its buttons say what they do, be it only to who can't see their icon", () => {
  const [onBack, go] = [vi.fn(), vi.fn()];
  const actions = [
    { label: "Rename the book", go },
    { label: "Share", icon: "share-2", variant: "icon" as const, go },
  ];
  render(<PageHeading title="Emma" subtitle="Jane Austen" onBack={onBack} actions={actions} />);
  // "Share" is missing from the text because an icon button renders none; the next line checks
  // that its name is still there for screen readers.
  expect(byTestId("page-heading").textContent).toBe("EmmaJane AustenRename the book");
  expect(byTestId("page-action-share").getAttribute("aria-label")).toBe("Share");
  for (const button of ["page-heading-back", "page-action-share", "page-action-rename-the-book"]) {
    click(byTestId(button));
  }
  // Both actions share the spy `go`, hence two calls for it and one for `onBack`.
  expect([onBack.mock.calls.length, go.mock.calls.length]).toEqual([1, 2]);
});

test("an empty page says why, and offers a way on", () => {
  const onCta = vi.fn();
  const { rerender } = render(
    <EmptyState title="No books" body="Bring one." cta="Upload" onCta={onCta}>
      Or drop it here.
    </EmptyState>,
  );
  expect(byTestId("empty-state").textContent).toBe("No booksBring one.Or drop it here.Upload");
  click(byTestId("empty-state-cta"));
  expect(onCta).toHaveBeenCalledOnce();
  // Without `cta` there must be no button at all, not one without a label.
  rerender(<EmptyState title="No words" />);
  expect(document.querySelector("button")).toBeNull();
});
