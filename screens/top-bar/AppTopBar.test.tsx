// @vitest-environment happy-dom
import { act } from "react";
import { Route, Routes } from "react-router";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import { type HomeTab, useHomeTabStore } from "#core/home/useHomeTabStore.ts";
import { useAuthStore } from "#core/session/useAuthStore.ts";
import { byTestId, click, pointer, press, settle, setWindowWidth } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { AppTopBar } from "./AppTopBar.tsx";
import { useAskedUpload } from "./askedUpload.ts";
import { useHomeTab } from "./homeTabs.ts";
import { UserMenu } from "./user-menu/UserMenu.tsx";
import { UserMenuSurface } from "./user-menu/UserMenuSurface.tsx";

beforeEach(() => void installMemoryPlatform());

function Home() {
  const { active, switchTab } = useHomeTab();
  return (
    <button type="button" data-testid="home" onClick={() => switchTab("library")}>
      {useAskedUpload() ? "upload" : active}
    </button>
  );
}

const screens = (
  <Routes>
    <Route path="/" element={<Home />} />
    <Route path="*" element={<AppTopBar renderUserMenuSurface={(close) => <UserMenuSurface close={close} />} />} />
  </Routes>
);

test("the user's menu goes by its button, by Escape, by a press beside it, and where it leads", async () => {
  const shown = await showScreen(screens, "/voices");
  const isOpen = () => document.querySelector("[data-testid=user-menu-dropdown]") !== null;
  const pressButton = () => {
    pointer(byTestId("user-menu-btn"), "pointerdown", 0, 0);
    click(byTestId("user-menu-btn"));
  };
  const ways = {
    button: pressButton,
    escape: () => press(document.body, "Escape"),
    beside: () => pointer(byTestId("app-header"), "pointerdown", 0, 0),
    link: () => click(byTestId("user-menu-settings-link")),
  };
  for (const [way, close] of Object.entries(ways)) {
    pressButton();
    expect(isOpen(), way).toBe(true);
    close();
    expect(isOpen(), way).toBe(false);
  }
  expect(shown.address).toBe("/settings");
});

test("whoever signs out in the menu is signed out, in a narrow window too, where the tabs are in its sheet", async () => {
  const logout = vi.fn(async () => {});
  useAuthStore.setState({ logout });
  await showScreen(screens, "/voices");
  click(byTestId("user-menu-btn"));
  click(byTestId("user-menu-signout"));
  expect(logout).toHaveBeenCalledOnce();

  onTestFinished(setWindowWidth(640));
  const onSwitch = vi.fn();
  const wideMenu = () => <p data-testid="wide-menu">Ann</p>;
  await showScreen(<AppTopBar active="shelf" onSwitch={onSwitch} renderUserMenuSurface={wideMenu} />);
  const sheetButtons = document.querySelectorAll<HTMLElement>("[data-instance=user-sheet-btn]");
  const sheetButton = [...sheetButtons].at(-1)!;
  click(sheetButton);
  expect(document.querySelector("[data-testid=wide-menu]")).toBeNull();
  click(byTestId("home-tab-notes"));
  expect(onSwitch.mock.calls).toEqual([["notes"]]);
  click(sheetButton);
  for (const _press of [1, 2]) click(byTestId("user-sheet-signout"));
  expect(logout).toHaveBeenCalledTimes(2);
  await settle();
  expect(document.querySelector("[data-testid=user-sheet], [data-testid=home-upload-btn]")).toBeNull();
});

test("a menu that nobody else opens and closes does so itself", async () => {
  const onOpenChange = vi.fn();
  await showScreen(<UserMenu onOpenChange={onOpenChange} />);
  const opened = [1, 2].map(() => {
    click(byTestId("user-menu-btn"));
    return byTestId("user-menu-btn").getAttribute("aria-expanded");
  });
  expect([opened, onOpenChange.mock.calls]).toEqual([
    ["true", "false"],
    [[true], [false]],
  ]);
});

test("the arrow keys walk through the user's menu as soon as it is open", async () => {
  await showScreen(screens, "/voices");
  click(byTestId("user-menu-btn"));
  press(document.activeElement!, "ArrowDown");
  expect(document.activeElement).toBe(document.querySelector("[role=menuitem]"));
});

test("the bar leads home and to the voices, and to no newer version where none is known", async () => {
  const shown = await showScreen(screens, "/settings");
  const press = (selector: string) => {
    click(document.querySelector<HTMLElement>(selector)!);
    return shown.address;
  };
  expect(document.querySelector("[data-instance=sidebar-update-indicator]")).toBeNull();
  expect([press("[data-instance=nav-voices]"), press("[data-testid=brand-strip]")]).toEqual(["/voices", "/"]);
});

test("a book can be added from every screen: its dialog opens at Home, and not again on the way back", async () => {
  const shown = await showScreen(screens, "/settings");
  click(byTestId("home-upload-btn"));
  expect(byTestId("home").textContent).toBe("upload");
  act(() => shown.navigate("/settings"));
  act(() => (shown.navigate as (by: unknown) => void)(-1));
  expect(byTestId("home").textContent).toBe("shelf");
});

test.each([
  ["notes", "/?tab=vocab", "vocab"],
  ["notes", "/?tab=nowhere", "notes"],
  ["notes", "/", "notes"],
  // Another version of the program had a tab of this name.
  ["journal", "/", "shelf"],
])("whoever last looked at the %s sees at %s the %s", async (last, address, tab) => {
  useHomeTabStore.setState({ active: last as HomeTab });
  const shown = await showScreen(screens, address);
  expect(byTestId("home").textContent).toBe(tab);
  click(byTestId("home"));
  expect([shown.address, useHomeTabStore.getState().active]).toEqual(["/?tab=library", "library"]);
});
