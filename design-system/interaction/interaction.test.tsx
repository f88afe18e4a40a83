// @vitest-environment happy-dom
import { act } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ModalShell } from "../dialogs/ModalShell.tsx";
import { byTestId, pointer, press, render } from "../testing/render.ts";
import { LongList } from "./LongList.tsx";
import { placePopover } from "./placePopover.ts";
import { useFloatingWindow } from "./useFloatingWindow.ts";
import { LinkNavigatorContext, useInAppLink } from "./useInAppLink.ts";
import { useLongPress } from "./useLongPress.ts";
import { useOpenerFocus } from "./useOpenerFocus.ts";
import { useOutsideDismiss } from "./useOutsideDismiss.ts";
import { useSheetDrag } from "./useSheetDrag.ts";

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

function Sheet({ onDismiss }: { onDismiss: () => void }) {
  const { handleProps, cardProps } = useSheetDrag(onDismiss);
  return (
    <div data-testid="card" {...cardProps}>
      <div data-testid="handle" {...handleProps} />
    </div>
  );
}

test.each([
  [80, 0],
  [81, 1],
])("a sheet pulled down by %i px is dismissed %i times", (distance, times) => {
  const onDismiss = vi.fn();
  render(<Sheet onDismiss={onDismiss} />);
  const handle = byTestId("handle");
  handle.setPointerCapture = vi.fn();
  pointer(handle, "pointerdown", 0, 100);
  pointer(handle, "pointermove", 0, 100 + distance);
  expect(byTestId("card").style.getPropertyValue("--sheet-drag")).toBe(`${distance}px`);
  pointer(handle, "pointerup", 0, 100 + distance);
  expect(onDismiss).toHaveBeenCalledTimes(times);
  expect(byTestId("card").dataset.dragging).toBeUndefined();
});

test("a sheet whose pull is taken over by the system goes back to its place", () => {
  render(<Sheet onDismiss={() => {}} />);
  const handle = byTestId("handle");
  handle.setPointerCapture = vi.fn();
  pointer(handle, "pointerdown", 0, 0);
  pointer(handle, "pointermove", 0, 50);
  pointer(handle, "pointercancel", 0, 50);
  expect(byTestId("card").dataset.dragging).toBeUndefined();
});

test("a long list that was scrolled and becomes short shows all it has", () => {
  const list = (count: number) => (
    <LongList
      items={Array.from({ length: count }, (_, at) => at)}
      itemHeight={20}
      renderItem={(at) => <li key={at}>{at}</li>}
    />
  );
  const { rerender } = render(list(1000));
  vi.spyOn(document.querySelector("ul")!, "getBoundingClientRect").mockReturnValue({ top: -10_000 } as DOMRect);
  act(() => void window.dispatchEvent(new Event("scroll")));
  // It can be scrolled as far as if all of it were drawn.
  const spaces = [...document.querySelectorAll<HTMLElement>("li[aria-hidden]")].map(({ style }) => style.height);
  const drawn = document.querySelectorAll("li:not([aria-hidden])").length;
  expect(spaces.reduce((sum, height) => sum + Number.parseInt(height, 10), drawn * 20)).toBe(1000 * 20);
  rerender(list(10));
  expect(document.querySelectorAll("li:not([aria-hidden])")).toHaveLength(10);
});

test.each([
  ["room above", { x: 500, y: 400 }, { x: 500, y: 400, flipped: false }],
  ["at the top", { x: 500, y: 5 }, { x: 500, y: 33, flipped: true }],
  ["at the bottom", { x: 500, y: 797 }, { x: 500, y: 788, flipped: false }],
  ["at the right edge", { x: 990, y: 400 }, { x: 888, y: 400, flipped: false }],
  ["at the left edge", { x: 0, y: 400 }, { x: 112, y: 400, flipped: false }],
])("a popover %s", (_place, point, placement) => {
  expect(placePopover(point, { width: 200, height: 100 }, { width: 1000, height: 800 })).toEqual(placement);
});

function Popover({ onDismiss }: { onDismiss: () => void }) {
  const ref = useOutsideDismiss(onDismiss, { open: true, ignore: "[data-drop-layer]" });
  return (
    <>
      <div ref={ref} data-testid="inside" />
      <div data-testid="outside" />
      <div data-drop-layer="" data-testid="ignored" />
      <div data-testid="tour-bubble" />
    </>
  );
}

test("a popover is dismissed by a press outside of it", () => {
  const onDismiss = vi.fn();
  render(<Popover onDismiss={onDismiss} />);
  for (const place of ["inside", "ignored", "tour-bubble"]) pointer(byTestId(place), "pointerdown", 0, 0);
  expect(onDismiss).not.toHaveBeenCalled();
  pointer(byTestId("outside"), "pointerdown", 0, 0);
  expect(onDismiss).toHaveBeenCalledOnce();
});

test("Escape closes what is on top and nothing under it", () => {
  const dismissed: string[] = [];
  const page = (popover: boolean) => (
    <ModalShell onDismiss={() => dismissed.push("dialog")}>
      {popover && <Popover onDismiss={() => dismissed.push("popover")} />}
    </ModalShell>
  );
  const { rerender } = render(page(false));
  rerender(page(true));
  press(document.body, "Escape", { isComposing: true });
  press(document.body, "Escape");
  expect(dismissed).toEqual(["popover"]);
  rerender(page(false));
  press(document.body, "Escape");
  expect(dismissed).toEqual(["popover", "dialog"]);
});

test("Escape still closes a popover that has outlived the one under it", () => {
  const dismissed: string[] = [];
  const popovers = (...names: string[]) => (
    <>
      {names.map((name) => (
        <Popover key={name} onDismiss={() => dismissed.push(name)} />
      ))}
    </>
  );
  const { rerender } = render(popovers("lower", "upper"));
  rerender(popovers("upper"));
  press(document.body, "Escape");
  expect(dismissed).toEqual(["upper"]);
});

test("a dialog gives the focus back, also when a field in it had taken that at once", () => {
  const page = (isOpen: boolean) => (
    <>
      <button type="button" data-testid="opener" />
      {isOpen && (
        <ModalShell onDismiss={() => {}}>
          {/* biome-ignore lint/a11y/noAutofocus: this is what the test is about */}
          <input autoFocus data-testid="field" />
        </ModalShell>
      )}
    </>
  );
  const { rerender } = render(page(false));
  byTestId("opener").focus();
  rerender(page(true));
  expect(document.activeElement).toBe(byTestId("field"));
  rerender(page(false));
  expect(document.activeElement).toBe(byTestId("opener"));
});

function Target({ onLongPress }: { onLongPress: () => void }) {
  return <div data-testid="target" {...useLongPress({ onLongPress }).handlers} />;
}

test.each([
  ["a wobble of 9 px", { move: 9 }, 1],
  ["a move of 11 px", { move: 11 }, 0],
  ["the right mouse button", { pointerType: "mouse", button: 2 }, 0],
])("long press with %s", (_what, { move = 0, ...init }: PointerEventInit & { move?: number }, times) => {
  const onLongPress = vi.fn();
  render(<Target onLongPress={onLongPress} />);
  pointer(byTestId("target"), "pointerdown", 10, 10, { pointerType: "touch", ...init });
  pointer(byTestId("target"), "pointermove", 10 + move, 10);
  act(() => vi.advanceTimersByTime(500));
  expect(onLongPress).toHaveBeenCalledTimes(times);
});

function Panel() {
  useOpenerFocus();
  // biome-ignore lint/a11y/noAutofocus: as in the search panel
  return <input autoFocus />;
}

test("a panel that took the focus gives it back to the button that opened it", () => {
  const screen = (isOpen: boolean) => (
    <>
      <button type="button" data-testid="opener" />
      {isOpen && <Panel />}
    </>
  );
  const { rerender } = render(screen(false));
  byTestId("opener").focus();
  rerender(screen(true));
  expect(document.activeElement?.tagName).toBe("INPUT");
  rerender(screen(false));
  expect(document.activeElement).toBe(byTestId("opener"));
});

test("a dialog that has outlived the one under it still closes with Escape", () => {
  const dismissed: string[] = [];
  const dialogs = (names: string[]) =>
    names.map((name) => (
      <ModalShell key={name} scrim="plain" onDismiss={() => dismissed.push(name)}>
        <button type="button">{name}</button>
      </ModalShell>
    ));
  const { rerender } = render(dialogs(["under", "over"]));
  rerender(dialogs(["over"]));
  press(document.body, "Escape");
  expect(dismissed).toEqual(["over"]);
});

function Link() {
  return (
    <a data-testid="link" {...useInAppLink("/b")}>
      b
    </a>
  );
}

test("a link is followed inside the program, unless it is asked for in a window of its own", () => {
  const navigate = vi.fn();
  render(
    <LinkNavigatorContext value={navigate}>
      <Link />
    </LinkNavigatorContext>,
  );
  const isLeftToBrowser: boolean[] = [];
  const browser = (event: Event) => {
    isLeftToBrowser.push(!event.defaultPrevented);
    event.preventDefault();
  };
  document.addEventListener("click", browser);
  for (const keys of [{ ctrlKey: true }, { metaKey: true }, {}]) {
    const click = new MouseEvent("click", { bubbles: true, cancelable: true, ...keys });
    act(() => void byTestId("link").dispatchEvent(click));
  }
  document.removeEventListener("click", browser);
  expect([isLeftToBrowser, navigate.mock.calls]).toEqual([[true, true, false], [["/b"]]]);
});

test("Tab goes round in the dialog on top", () => {
  const dialog = (name: string) => (
    <ModalShell>
      <button type="button" data-testid={`${name}-first`} />
      <button type="button" data-testid={`${name}-last`} />
    </ModalShell>
  );
  const { rerender } = render(dialog("lower"));
  const tab = (from: string, shiftKey: boolean) => {
    byTestId(from).focus();
    press(byTestId(from), "Tab", { shiftKey });
    return document.activeElement?.getAttribute("data-testid");
  };
  expect([tab("lower-last", false), tab("lower-first", true), tab("lower-first", false)]).toEqual([
    "lower-first",
    "lower-last",
    // The browser goes on from here.
    "lower-first",
  ]);
  rerender(
    <>
      {dialog("lower")}
      {dialog("upper")}
    </>,
  );
  expect(tab("lower-last", false)).toBe("upper-first");
});

function FloatingWindow() {
  const [initialPos, initialSize, minSize] = [
    { x: 50, y: 10 },
    { w: 300, h: 200 },
    { w: 200, h: 100 },
  ];
  const { pos, size, onDragStart, onResizeStart } = useFloatingWindow({ initialPos, initialSize, minSize });
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: as a card that can be moved
    <div data-testid="window" onMouseDown={onDragStart}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: as above */}
      <span data-testid="grip" onMouseDown={onResizeStart} />
      {[pos.x, pos.y, size.w, size.h].join()}
    </div>
  );
}

test("a window is dragged and resized until the release, stays in reach and keeps its least size", () => {
  render(<FloatingWindow />);
  const mouse = (target: EventTarget, kind: string, clientX: number, clientY: number) => {
    act(() => void target.dispatchEvent(new MouseEvent(kind, { clientX, clientY, bubbles: true, cancelable: true })));
    return byTestId("window").textContent;
  };
  mouse(byTestId("window"), "mousedown", 60, 20);
  expect(mouse(document, "mousemove", 160, 70)).toBe("150,60,300,200");
  expect(mouse(document, "mousemove", 9999, -50)).toBe(`${window.innerWidth - 100},0,300,200`);
  mouse(document, "mousemove", 60, 20);
  mouse(document, "mouseup", 60, 20);
  expect(mouse(document, "mousemove", 500, 500)).toBe("50,10,300,200");
  mouse(byTestId("grip"), "mousedown", 350, 210);
  expect(mouse(document, "mousemove", 450, 310)).toBe("50,10,400,300");
  expect(mouse(document, "mousemove", 60, 20)).toBe("50,10,200,100");
  mouse(document, "mouseup", 60, 20);
});

test("a dialog is dismissed by a press beside it, but not by the second half of the double click that opened it", () => {
  const onDismiss = vi.fn();
  render(
    <ModalShell onDismiss={onDismiss}>
      <p data-testid="text">Text</p>
    </ModalShell>,
  );
  const clickOn = (target: Element, detail: number) =>
    act(() => void target.dispatchEvent(new MouseEvent("click", { bubbles: true, detail })));
  clickOn(byTestId("text"), 1);
  clickOn(byTestId("modal-shell"), 2);
  expect(onDismiss).not.toHaveBeenCalled();
  clickOn(byTestId("modal-shell"), 1);
  expect(onDismiss).toHaveBeenCalledOnce();
});
