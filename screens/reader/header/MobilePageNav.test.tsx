// @vitest-environment happy-dom
import { act } from "react";
import { expect, test, vi } from "vitest";
import { openPage } from "#core/reader/testing/openPage.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { byTestId, click, settle } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { MobilePageNav } from "./MobilePageNav.tsx";

test("the bar below the page turns it both ways, and gives its room to a keyboard for something else", async () => {
  const turned: string[] = [];
  openPage("Im Wald.");
  useReaderStore.setState({
    nextPage: async () => void turned.push("next"),
    prevPage: async () => void turned.push("prev"),
  });
  await showScreen(
    <>
      <MobilePageNav />
      <input data-testid="note" aria-label="Note" />
    </>,
  );
  click(byTestId("next-page-btn-mobile"));
  click(byTestId("prev-page-btn-mobile"));
  await settle();
  expect(turned).toEqual(["next", "prev"]);

  const resize = (height: number, width = window.innerWidth) =>
    act(() => {
      vi.stubGlobal("innerHeight", height);
      vi.stubGlobal("innerWidth", width);
      window.dispatchEvent(new Event("resize"));
    });
  const isShown = () => document.querySelector("[data-testid=mobile-page-nav]") !== null;
  const { innerHeight } = window;
  byTestId("note").focus();
  resize(innerHeight - 300);
  expect(isShown()).toBe(false);
  resize(innerHeight);
  expect(isShown()).toBe(true);
  // The bar doesn't hide either when the window is turned on its side.
  const { innerWidth } = window;
  resize(innerHeight - 300, innerWidth + 300);
  expect(isShown()).toBe(true);
  resize(innerHeight, innerWidth);
  // The bar stays while a page's number is typed into it, and when the window gets smaller while nobody types.
  click(document.querySelector<HTMLElement>("[data-instance=page-indicator-mobile]")!);
  byTestId("page-input-mobile").focus();
  resize(innerHeight - 300);
  expect(isShown()).toBe(true);
  (document.activeElement as HTMLElement).blur();
  resize(innerHeight);
  resize(innerHeight - 300);
  expect(isShown()).toBe(true);
  vi.unstubAllGlobals();
});
