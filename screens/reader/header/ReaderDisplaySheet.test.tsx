// @vitest-environment happy-dom
import { useState } from "react";
import { expect, test } from "vitest";
import { openPage } from "#core/reader/testing/openPage.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { byTestId, click } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { ReaderDisplayButton } from "./DisplayControls.tsx";
import { HeaderMenuContext, type HeaderMenuState } from "./useHeaderMenu.ts";

function Header() {
  const [active, setActive] = useState<HeaderMenuState["active"]>(null);
  return (
    <div className="el-reader">
      <HeaderMenuContext value={{ active, setActive }}>
        <ReaderDisplayButton />
      </HeaderMenuContext>
    </div>
  );
}

test("the compact header's sheet changes the light and closes", async () => {
  openPage("Es regnet.");
  await showScreen(<Header />);
  // The sheet lies in the reader, whose colours it has, but not in the header.
  const sheet = () => document.querySelector(".el-reader > * > * > [data-testid=reader-display-panel]");
  click(document.querySelector<HTMLElement>("[data-instance=reader-display-btn]")!);
  expect(sheet()).not.toBeNull();
  for (const theme of ["dark", "light"] as const) {
    click(byTestId(`theme-chip-${theme}`));
    expect(useReaderStore.getState().theme).toBe(theme);
    const chosen = document.querySelectorAll<HTMLElement>("[data-testid^=theme-chip][aria-pressed=true]");
    expect(Array.from(chosen, ({ dataset }) => dataset.testid)).toEqual([`theme-chip-${theme}`]);
  }
  click(byTestId("reader-display-done"));
  expect(sheet()).toBeNull();
});
