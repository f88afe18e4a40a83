// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { openFlipBook } from "./flipBook.ts";

test("a book is drawn only by its owner, and leaves nothing behind", () => {
  const frames = vi.spyOn(window, "requestAnimationFrame");
  const [begun, ended] = [vi.spyOn(window, "addEventListener"), vi.spyOn(window, "removeEventListener")];
  const element = document.body.appendChild(document.createElement("div"));
  const pages = ["Page 1", "Page 2"].map((text) => Object.assign(document.createElement("div"), { textContent: text }));
  const book = openFlipBook(element, { pages, width: 400, height: 600 });
  book.render.render(0);
  const shown = pages.filter(({ style }) => style.display === "block");
  expect([shown, frames.mock.calls]).toEqual([[pages[0]], []]);
  book.destroy();
  const left = begun.mock.calls.filter(([, listener]) => !ended.mock.calls.some(([, gone]) => gone === listener));
  expect([left, frames.mock.calls, document.body.children.length]).toEqual([[], [], 0]);
});
