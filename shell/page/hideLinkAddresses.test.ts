// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { hideLinkAddresses } from "./hideLinkAddresses.ts";

test("a link has no address while the pointer or the keyboard is on it, until it is pressed itself", () => {
  document.body.innerHTML = '<a tabindex="3" href="/a"><b>one</b></a><a href="/b">two<button></button></a><p></p>';
  // Comparing the whole markup later also proves that the added `role` and `tabindex` are gone.
  const before = document.body.innerHTML;
  const [first, second] = document.querySelectorAll("a");
  const happens = (type: string, to: Element | null | undefined) =>
    to?.dispatchEvent(new MouseEvent(type, { bubbles: true }));
  hideLinkAddresses();

  happens("mouseover", first?.firstElementChild);
  // The link keeps its own `tabindex` of 3 and gets only the missing `role`.
  expect([first?.outerHTML, second?.getAttribute("href")]).toEqual([
    '<a tabindex="3" role="link"><b>one</b></a>',
    "/b",
  ]);
  happens("mouseover", second);
  expect([first?.getAttribute("href"), second?.getAttribute("href")]).toEqual(["/a", null]);
  happens("click", second?.firstElementChild);
  expect(second?.getAttribute("href")).toBe(null);
  let pressed = "";
  // The address is given back while the event is captured at the window, so the link's own
  // listener must already see it.
  second?.addEventListener("click", () => {
    pressed = document.body.innerHTML;
  });
  happens("click", second);
  expect(pressed).toBe(before);

  happens("mouseover", second);
  // The page changes the link meanwhile.
  second?.setAttribute("href", "/c");
  happens("mouseover", document.querySelector("p"));
  // The newer address wins over the remembered "/b", while the added attributes still go.
  expect(second?.outerHTML).toBe('<a href="/c">two<button></button></a>');

  // Stands in for `:focus-visible`: false is focus by a press, which must keep the address; true
  // is focus by the keyboard.
  const isByKeyboard = vi.spyOn(second!, "matches").mockReturnValue(false);
  second?.focus();
  expect(second?.getAttribute("href")).toBe("/c");
  isByKeyboard.mockReturnValue(true);
  happens("keyup", second);
  expect(second?.getAttribute("href")).toBe(null);
  happens("keydown", second);
  expect(second?.getAttribute("href")).toBe("/c");
});
