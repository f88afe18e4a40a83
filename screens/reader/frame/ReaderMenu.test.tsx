// @vitest-environment happy-dom
import { act, useState } from "react";
import { expect, test } from "vitest";
import { openPage } from "#core/reader/testing/openPage.ts";
import { useReaderDialogs } from "#core/reader/useReaderDialogs.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { byTestId, click, pointer, setWindowWidth } from "#design/testing/render.ts";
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

test.each([
  [1280, "tap"],
  [640, "touch"],
])("the menu gives way to what is chosen in it, and a panel to the menu, %i wide", async (width, size) => {
  setWindowWidth(width);
  openPage("Es regnet.");
  await showScreen(<Header />);
  const isOpen = () => document.querySelector("[data-testid=reader-menu-dropdown]") !== null;
  const isMarked = () => byTestId("round-icon-button").dataset.on !== undefined;
  click(byTestId("round-icon-button"));
  expect([isOpen(), isMarked()]).toEqual([true, true]);
  // The button is larger on the compact layout, for fingers.
  expect(byTestId("round-icon-button").dataset.box).toBe(size);
  click(byTestId("notes-btn"));
  expect(isMarked()).toBe(false);
  expect([isOpen(), useReaderStore.getState().activePanel]).toEqual([false, "notes"]);
  click(byTestId("round-icon-button"));
  expect([isOpen(), useReaderStore.getState().activePanel]).toEqual([true, "none"]);
  // A press begins before it is a click.
  pointer(byTestId("round-icon-button"), "pointerdown", 0, 0);
  click(byTestId("round-icon-button"));
  expect(isOpen()).toBe(false);
});

test("each row of the menu opens what it names, and its foot changes the light", async () => {
  setWindowWidth(1280);
  openPage("Es regnet.");
  await showScreen(<Header />);
  const press = (row: string) => {
    click(byTestId("round-icon-button"));
    click(byTestId(row));
  };
  const openedBy = (row: string) => {
    press(row);
    const { inputs, closeAll } = useReaderDialogs.getState();
    act(closeAll);
    return [useReaderStore.getState().activePanel, ...Object.keys(inputs)].join(" ");
  };
  click(byTestId("round-icon-button"));
  // Rows for features that only the desktop program has are marked "App".
  expect(["chat-btn", "notes-btn"].map((row) => byTestId(row).textContent.endsWith("App"))).toEqual([true, false]);
  click(byTestId("round-icon-button"));
  const rows = ["toc-btn", "bookmarks-btn", "vocabulary-btn", "notes-btn", "chat-btn", "reader-ai-settings-btn"];
  expect(rows.map(openedBy)).toEqual(["none toc", "bookmarks", "vocabulary", "notes", "chat", "none aiSettings"]);
  // Words of this language can't be explained.
  act(() => useReaderStore.setState(({ book }) => ({ book: { ...book!, language: "ru" } })));
  click(byTestId("round-icon-button"));
  const shown = rows.filter((row) => document.querySelector(`[data-testid=${row}]`));
  expect(shown).toEqual(rows.filter((row) => row !== "vocabulary-btn"));
  click(byTestId("round-icon-button"));
  const light = () => {
    const said = [...document.querySelectorAll("[role=menuitemradio]")].map((chip) =>
      chip.getAttribute("aria-checked"),
    );
    return [useReaderStore.getState().theme, ...said];
  };
  press("theme-chip-dark");
  expect(light()).toEqual(["dark", "false", "true"]);
  click(byTestId("theme-chip-light"));
  expect(light()).toEqual(["light", "true", "false"]);
});
