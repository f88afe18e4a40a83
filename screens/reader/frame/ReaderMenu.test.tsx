// @vitest-environment happy-dom
import { useState } from "react";
import { expect, test } from "vitest";
import { openPage } from "#core/reader/testing/openPage.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { byTestId, click } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { HeaderMenuContext, type HeaderMenuState } from "../header/useHeaderMenu.ts";
import { ReaderMenu } from "./ReaderMenu.tsx";

function Header() {
  const [active, setActive] = useState<HeaderMenuState["active"]>(null);
  return (
    <HeaderMenuContext value={{ active, setActive }}>
      <ReaderMenu />
    </HeaderMenuContext>
  );
}

test.each([1280, 640])(
  "the menu gives way to what is chosen in it, and a panel to the menu, %i wide",
  async (width) => {
    (window as Window & { happyDOM?: { setViewport(size: { width: number }): void } }).happyDOM!.setViewport({ width });
    openPage("Es regnet.");
    await showScreen(<Header />);
    const isOpen = () => document.querySelector("[data-testid=reader-menu-dropdown]") !== null;
    click(byTestId("round-icon-button"));
    expect(isOpen()).toBe(true);
    click(byTestId("notes-btn"));
    expect([isOpen(), useReaderStore.getState().activePanel]).toEqual([false, "notes"]);
    click(byTestId("round-icon-button"));
    expect([isOpen(), useReaderStore.getState().activePanel]).toEqual([true, "none"]);
  },
);
