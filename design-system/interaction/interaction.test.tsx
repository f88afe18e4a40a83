// @vitest-environment happy-dom
import { act, useState } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { DrawerHeader } from "../dialogs/DrawerHeader.tsx";
import { ModalShell } from "../dialogs/ModalShell.tsx";
import { Flashcard } from "../review/Flashcard.tsx";
import { byTestId, click, doubleClick, observeSizes, pointer, press, render } from "../testing/render.ts";
import { UploadModal } from "../upload/UploadModal.tsx";
import { AnchoredLayer } from "./AnchoredLayer.tsx";
import { DragLayer } from "./DragLayer.tsx";
import { focusableIn } from "./focusable.ts";
import { keepPressesTogether } from "./keepPressesTogether.ts";
import { LongList } from "./LongList.tsx";
import { type Point, placePopover } from "./placePopover.ts";
import { useDelayedValue } from "./useDelayedValue.ts";
import { useEscapeKey } from "./useEscapeKey.ts";
import { useFloatingWindow } from "./useFloatingWindow.ts";
import { LinkNavigatorContext, useInAppLink } from "./useInAppLink.ts";
import { useLongPress } from "./useLongPress.ts";
import { useOpenerFocus } from "./useOpenerFocus.ts";
import { useOutsideDismiss } from "./useOutsideDismiss.ts";
import { usePopoverPlacement } from "./usePopoverPlacement.ts";
import { useSwipe } from "./useSwipe.ts";

// The fake clock has to be in place before a component renders, since a timer set with the real
// setTimeout would not move with vi.advanceTimersByTime. The tests below step through their delays
// by hand and wait for nothing.
beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

/**
 * Without onDismiss the sheet counts as one that can't be closed, and the tests use that
 * difference: the same pull moves it in one case and does nothing in the other.
 */
function Sheet({ onDismiss }: { onDismiss?: () => void }) {
  return <UploadModal visible compact onDismiss={onDismiss} />;
}

// The two rows sit on either side of the limit. The press starts at y 100, so a release at 180 is
// a pull of 80 px and leaves the sheet open, while one at 181 is a pull of 81 px and dismisses it.
test.each([
  [80, 0],
  [81, 1],
])("a sheet pulled down by %i px is dismissed %i times", (distance, times) => {
  const onDismiss = vi.fn();
  render(<Sheet onDismiss={onDismiss} />);
  // Only this press is sent to the handle. The move and the release go to the body, so a sheet
  // that listened on the handle alone would miss them.
  pointer(byTestId("sheet-grabber"), "pointerdown", 0, 100);
  // The pull goes on when the finger leaves the handle.
  pointer(document.body, "pointermove", 0, 100 + distance);
  expect(byTestId("upload-modal").style.getPropertyValue("--sheet-drag")).toBe(`${distance}px`);
  pointer(document.body, "pointerup", 0, 100 + distance);
  expect(onDismiss).toHaveBeenCalledTimes(times);
  // A pointer that only passes over the handle doesn't pull.
  pointer(byTestId("sheet-grabber"), "pointermove", 0, 500);
  // The pull has ended with the release, so a later move over the handle must not set the dragging
  // mark again, even 400 px below the first press.
  expect(byTestId("upload-modal").dataset.dragging).toBeUndefined();
});

test("a sheet whose pull is taken over by the system goes back to its place", () => {
  render(<Sheet onDismiss={() => {}} />);
  const handle = byTestId("sheet-grabber");
  pointer(handle, "pointerdown", 0, 0);
  // A pull upwards is held at zero: 50 px above the start gives 0px and not -50px, so the sheet
  // can't be lifted off its place.
  pointer(handle, "pointermove", 0, -50);
  expect(byTestId("upload-modal").style.getPropertyValue("--sheet-drag")).toBe("0px");
  pointer(handle, "pointermove", 0, 50);
  // A pointercancel comes instead of a pointerup, for instance when the browser takes the gesture
  // for scrolling. If only the release ended the pull, the sheet would stay marked as dragged.
  pointer(handle, "pointercancel", 0, 50);
  expect(byTestId("upload-modal").dataset.dragging).toBeUndefined();
});

test("a sheet that can't be closed now can't be pulled either", () => {
  render(<Sheet />);
  pointer(byTestId("sheet-grabber"), "pointerdown", 0, 0);
  pointer(byTestId("sheet-grabber"), "pointermove", 0, 50);
  expect(byTestId("upload-modal").dataset.dragging).toBeUndefined();
});

// The danger is a drawn range that was worked out for the old length. At 500 items down, a list of
// 10 has nothing in that range and would look empty if the range weren't worked out again.
test("a long list that was scrolled and becomes short shows all it has", () => {
  const list = (count: number) => (
    <LongList
      items={Array.from({ length: count }, (_, at) => at)}
      itemHeight={20}
      renderItem={(at) => <li key={at}>{at}</li>}
    />
  );
  const { rerender } = render(list(1000));
  // The test DOM does no layout, so the scroll position is told through the top edge of the list.
  // A top of -10000 with items 20 px high means that 500 items have gone by, hence the expected
  // items around 500.
  vi.spyOn(document.querySelector("ul")!, "getBoundingClientRect").mockReturnValue({ top: -10_000 } as DOMRect);
  // The scroll event doesn't bubble, whichever element scrolls.
  act(() => void document.querySelector("ul")!.dispatchEvent(new Event("scroll")));
  const drawnItems = [...document.querySelectorAll("li")].map(({ textContent }) => textContent);
  expect(drawnItems).toEqual(expect.arrayContaining(["480", "500", "540"]));
  // It can be scrolled as far as if all of it were drawn.
  const spaces = [...document.querySelectorAll<HTMLElement>("li[aria-hidden]")].map(({ style }) => style.height);
  const drawn = document.querySelectorAll("li:not([aria-hidden])").length;
  // The hidden items are spacers for what isn't drawn. The sum starts with the drawn items at 20
  // px each and adds the height of each spacer, and has to come to 20000 px, or the scrollbar
  // would jump while the list is scrolled.
  expect(spaces.reduce((sum, height) => sum + Number.parseInt(height, 10), drawn * 20)).toBe(1000 * 20);
  rerender(list(10));
  expect(document.querySelectorAll("li:not([aria-hidden])")).toHaveLength(10);
});

// An item far away isn't in the document before the list has drawn the range around it, so the
// list must draw first and scroll afterwards.
test("a long list scrolls to the item it is to show, however far away that is", () => {
  const scrolledTo = vi.spyOn(Element.prototype, "scrollIntoView").mockReturnValue();
  const items = Array.from({ length: 1000 }, (_, at) => at);
  const list = (shown: number) => (
    <LongList items={items} itemHeight={20} shown={shown} renderItem={(at) => <li key={at}>{at}</li>} />
  );
  const { rerender } = render(list(0));
  for (const shown of [999, 3, 0]) rerender(list(shown));
  // The contexts of the mock are the elements on which scrollIntoView was called. The list starts
  // out with item 0 shown and no call is expected for that, so the three entries come from the
  // three later renders.
  expect(scrolledTo.mock.contexts.map((item) => (item as Element).textContent)).toEqual(["999", "3", "0"]);
});

// The results follow from a margin of 12 px, with x as the middle of the popover and y as its
// lower edge. Above the point it needs 100 + 12 = 112 px, so y 112 fits and y 111 flips to 111 +
// 28 = 139. Sideways, half the width plus the margin keeps x between 112 and 888, and at the
// bottom y ends at 800 - 12 = 788.
test.each([
  ["room above", { x: 500, y: 400 }, { x: 500, y: 400, flipped: false }],
  ["at the top", { x: 500, y: 5 }, { x: 500, y: 33, flipped: true }],
  ["with just enough room above", { x: 500, y: 112 }, { x: 500, y: 112, flipped: false }],
  ["with too little room above", { x: 500, y: 111 }, { x: 500, y: 139, flipped: true }],
  ["at the bottom", { x: 500, y: 797 }, { x: 500, y: 788, flipped: false }],
  ["at the right edge", { x: 990, y: 400 }, { x: 888, y: 400, flipped: false }],
  ["at the left edge", { x: 0, y: 400 }, { x: 112, y: 400, flipped: false }],
])("a popover %s", (_place, point, placement) => {
  expect(placePopover(point, { width: 200, height: 100 }, { width: 1000, height: 800 })).toEqual(placement);
});

// Neither side has room: above, 700 + 12 px would be needed and there are 600, and below, 628 +
// 700 goes past the window. The popover is then moved up until it ends at the margin, 788 - 700 =
// 88, and still counts as flipped.
test("a popover that is nearly as high as the window ends within it", () => {
  const high = { width: 200, height: 700 };
  const placement = placePopover({ x: 500, y: 600 }, high, { width: 1000, height: 800 });
  expect(placement).toEqual({ x: 500, y: 88, flipped: true });
});

// A centred layer 200 px wide keeps 100 + 12 px from both sides. One that starts at its corner may
// begin at 50 as it is, but has to leave its full width and the margin on the right, which makes
// 212.
test.each([
  ["around its point", undefined, [50, 500, 990], ["112px", "500px", `${window.innerWidth - 112}px`]],
  ["from its corner on", "corner", [50, 500, 990], ["50px", "500px", `${window.innerWidth - 212}px`]],
] as const)("a layer that stands %s never leaves the window sideways", (_how, align, points, places) => {
  // Elements have no width in the test DOM, so all of them are given 200 px through the prototype.
  // The layer doesn't exist yet at this point, so the getter can't be set on the element itself.
  vi.spyOn(HTMLElement.prototype, "offsetWidth", "get").mockReturnValue(200);
  const { rerender } = render(null);
  const placed = points.map((x) => {
    rerender(<AnchoredLayer x={x} y={100} align={align} />);
    return byTestId("anchored-layer").style.getPropertyValue("--anchor-x");
  });
  // The getter sits on a prototype that other tests share. It is put back before the expectation,
  // because a failing expect throws and would skip whatever comes after it.
  vi.restoreAllMocks();
  expect(placed).toEqual(places);
});

function Popover({ onDismiss, open = true }: { onDismiss: () => void; open?: boolean }) {
  // The tour bubble below is outside the ref and doesn't match the ignore selector, yet a press on
  // it must not dismiss. That exception has to come from the hook and not from its caller.
  const ref = useOutsideDismiss(onDismiss, { open, ignore: "[data-drop-layer]" });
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
  const { rerender } = render(<Popover onDismiss={onDismiss} open={false} />);
  // What is closed leaves presses and Escape to others.
  pointer(byTestId("outside"), "pointerdown", 0, 0);
  press(document.body, "Escape");
  rerender(<Popover onDismiss={onDismiss} />);
  for (const place of ["inside", "ignored", "tour-bubble"]) pointer(byTestId(place), "pointerdown", 0, 0);
  expect(onDismiss).not.toHaveBeenCalled();
  // A press also counts when something else keeps the event to itself.
  byTestId("outside").addEventListener("pointerdown", (event) => event.stopPropagation());
  // The listener added above stops the event at its target, so it never bubbles up to the
  // document. A dismissal that waited for the bubbling event there would miss this press.
  pointer(byTestId("outside"), "pointerdown", 0, 0);
  expect(onDismiss).toHaveBeenCalledOnce();
});

// The popover is added in a second render on purpose. React runs the effects of a child before
// those of its parent, so mounting both at once could make the dialog the newer Escape listener,
// and the newest is asked first.
test("Escape closes what is on top and nothing under it", () => {
  const dismissed: string[] = [];
  const page = (popover: boolean) => (
    <ModalShell onDismiss={() => dismissed.push("dialog")}>
      {popover && <Popover onDismiss={() => dismissed.push("popover")} />}
    </ModalShell>
  );
  const { rerender } = render(page(false));
  rerender(page(true));
  // This Escape belongs to the input method and must close nothing. If it counted, the list below
  // would hold two entries instead of one.
  press(document.body, "Escape", { isComposing: true });
  press(document.body, "Escape");
  expect(dismissed).toEqual(["popover"]);
  // Being dismissed only writes down a name here, so the test has to take the popover away itself,
  // as a real owner would in its handler. Only then does Escape reach the dialog.
  rerender(page(false));
  press(document.body, "Escape");
  expect(dismissed).toEqual(["popover", "dialog"]);
});

// Listeners don't have to leave in the reverse order of their coming. With lower and upper
// registered, removing lower must leave upper in the list, which is why listenForEscape removes
// its own entry by identity. Dropping the last entry instead would silence the popover that is
// still open.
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

// React focuses an autoFocus field during the commit, before the layout effects of the component
// around it. Whoever first looks at document.activeElement in such an effect finds the field and
// not the opener, and would give the focus back to an element that is gone.
test("a dialog gives the focus back, also when a field in it had taken that at once", () => {
  const page = (isOpen: boolean) => (
    <>
      <button type="button" data-testid="opener" />
      <input data-testid="other" />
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
  // The focus stays where something done in the dialog has sent it.
  rerender(page(true));
  byTestId("other").focus();
  rerender(page(false));
  expect(document.activeElement).toBe(byTestId("other"));
});

/**
 * The click handler asks didFire first, so that the click which follows the release of a long
 * press isn't handled as a click too. This is how the hook is meant to be used: it can tell that
 * it fired, but the caller drops the click.
 */
function Target({
  onLongPress,
  onClick,
  enabled,
}: {
  onLongPress: () => void;
  onClick?: () => void;
  enabled?: boolean;
}) {
  const { handlers, didFire } = useLongPress({ onLongPress, enabled });
  // biome-ignore lint/a11y/noStaticElementInteractions: as a word on the page
  // biome-ignore lint/a11y/useKeyWithClickEvents: as a word on the page
  return <div data-testid="target" {...handlers} onClick={() => didFire() || onClick?.()} />;
}

// A press becomes long after 500 ms unless the pointer has moved too far: 9 px from the start
// still count as a wobble, 11 px don't. Of the mouse buttons only the left one, number 0, may
// start it.
test.each([
  ["a wobble of 9 px", { move: 9 }, 1],
  ["a move of 11 px", { move: 11 }, 0],
  ["the left mouse button", { pointerType: "mouse", button: 0 }, 1],
  ["the wheel", { pointerType: "mouse", button: 1 }, 0],
  ["the right mouse button", { pointerType: "mouse", button: 2 }, 0],
])("long press with %s", (_what, { move = 0, ...init }: PointerEventInit & { move?: number }, times) => {
  const onLongPress = vi.fn();
  render(<Target onLongPress={onLongPress} />);
  // A row without a pointer type is a touch. The spread comes last so that the mouse rows replace
  // that type.
  pointer(byTestId("target"), "pointerdown", 10, 10, { pointerType: "touch", ...init });
  pointer(byTestId("target"), "pointermove", 10 + move, 10);
  act(() => vi.advanceTimersByTime(500));
  expect(onLongPress).toHaveBeenCalledTimes(times);
});

// The counts add up over the calls. The long press gives one long press and no click, and the
// short one after it adds a click, which also shows that didFire is reset by a new press and
// doesn't swallow later clicks.
test("the click that ends a long press is none", () => {
  const [onLongPress, onClick] = [vi.fn(), vi.fn()];
  const { rerender } = render(<Target onLongPress={onLongPress} onClick={onClick} />);
  const pressFor = (ms: number) => {
    pointer(byTestId("target"), "pointerdown", 10, 10, { pointerType: "touch" });
    act(() => void vi.advanceTimersByTime(ms));
    pointer(byTestId("target"), "pointerup", 10, 10);
    click(byTestId("target"));
    return [onLongPress.mock.calls.length, onClick.mock.calls.length];
  };
  expect([pressFor(500), pressFor(100)]).toEqual([
    [1, 0],
    [1, 1],
  ]);
  rerender(<Target onLongPress={onLongPress} enabled={false} />);
  // With the long press switched off, the count stays at the one from before, although the target
  // is held for the full 500 ms.
  expect(pressFor(500)[0]).toBe(1);
});

// Each part ends the press in a different way and then lets 500 ms go by. A timer that was left
// running after a release, a cancel or an unmount would show up as a call too many.
test("a press that ends early is no long one, nor is one whose target goes", () => {
  const onLongPress = vi.fn();
  const { rerender } = render(<Target onLongPress={onLongPress} />);
  const down = () => pointer(byTestId("target"), "pointerdown", 10, 10, { pointerType: "touch" });
  down();
  // The press is given up 100 ms before it would count. The 500 ms after the release are more than
  // enough for a timer that wasn't cleared.
  act(() => void vi.advanceTimersByTime(400));
  pointer(byTestId("target"), "pointerup", 10, 10);
  act(() => void vi.advanceTimersByTime(500));
  down();
  // When the handler changes during the press, the newest one is called.
  const onLongPressNow = vi.fn();
  // The handler is replaced while the timer runs. The old one must get no call and the new one
  // exactly one, so the timer has to look up the handler when it fires and not when it starts.
  rerender(<Target onLongPress={onLongPressNow} />);
  act(() => void vi.advanceTimersByTime(500));
  expect([onLongPress.mock.calls.length, onLongPressNow.mock.calls.length]).toEqual([0, 1]);
  rerender(<Target onLongPress={onLongPress} />);
  onLongPress.mockClear();
  down();
  // The press ends because the finger scrolls.
  pointer(byTestId("target"), "pointercancel", 10, 10);
  act(() => void vi.advanceTimersByTime(500));
  expect(onLongPress).not.toHaveBeenCalled();
  // Two presses come down with no release between them. They share one long press; if the second
  // started a timer without clearing the first, the handler would be called twice.
  for (const _finger of [1, 2]) down();
  act(() => void vi.advanceTimersByTime(500));
  expect(onLongPress).toHaveBeenCalledOnce();
  down();
  // The target is unmounted in the middle of the press. The count stays at the one call from the
  // two fingers, so the timer has to go with the component.
  rerender(null);
  act(() => void vi.advanceTimersByTime(500));
  expect(onLongPress).toHaveBeenCalledOnce();
});

/**
 * The field takes the focus as soon as it is mounted, so the hook must know the opener before
 * that. It is called here without arguments and without a ref to the panel.
 */
function Panel() {
  useOpenerFocus();
  // biome-ignore lint/a11y/noAutofocus: as in the search panel
  return <input autoFocus />;
}

test("a panel that took the focus gives it back to the button that opened it", () => {
  const screen = (isOpen: boolean) => (
    <>
      <button type="button" data-testid="opener" />
      <button type="button" data-testid="other" />
      {isOpen && <Panel />}
    </>
  );
  const { rerender } = render(screen(false));
  byTestId("opener").focus();
  rerender(screen(true));
  expect(document.activeElement?.tagName).toBe("INPUT");
  rerender(screen(false));
  expect(document.activeElement).toBe(byTestId("opener"));
  rerender(screen(true));
  // The focus is moved out of the panel before it closes. Giving it back to the opener then would
  // pull it away from where the user has gone.
  byTestId("other").focus();
  rerender(screen(false));
  expect(document.activeElement).toBe(byTestId("other"));
});

// Both orders of leaving are covered: first the lower dialog goes and the upper one must still
// hear Escape, then a newer one comes and goes and must hand Escape back to the dialog that was
// there.
test("Escape closes the dialog on top alone, also when that has outlived the one under it", () => {
  const dismissed: string[] = [];
  const dialogs = (names: string[]) =>
    names.map((name) => (
      <ModalShell key={name} scrim="plain" onDismiss={() => dismissed.push(name)}>
        <button type="button">{name}</button>
      </ModalShell>
    ));
  const { rerender } = render(dialogs(["under", "over"]));
  press(document.body, "Escape");
  expect(dismissed).toEqual(["over"]);
  rerender(dialogs(["over"]));
  press(document.body, "Escape");
  expect(dismissed).toEqual(["over", "over"]);
  rerender(dialogs(["over", "last"]));
  rerender(dialogs(["over"]));
  press(document.body, "Escape");
  expect(dismissed).toEqual(["over", "over", "over"]);
});

function Link() {
  return (
    <a data-testid="link" {...useInAppLink("/b")}>
      b
    </a>
  );
}

// A click with Ctrl or Meta is left to the browser, which opens another tab or window. A plain one
// is taken over and passed to the navigator. That makes three clicks here, of which one navigates.
test("a link is followed inside the program, unless it is asked for in a window of its own or a button in it was meant", () => {
  const navigate = vi.fn();
  render(
    <LinkNavigatorContext value={navigate}>
      <Link />
    </LinkNavigatorContext>,
  );
  const isLeftToBrowser: boolean[] = [];
  // React listens at its root container, which lies inside the document, so this listener runs
  // after the link has decided. It notes whether the default still stands and then prevents it, so
  // that the test page itself doesn't navigate.
  const browser = (event: Event) => {
    isLeftToBrowser.push(!event.defaultPrevented);
    event.preventDefault();
  };
  document.addEventListener("click", browser);
  for (const keys of [{ ctrlKey: true }, { metaKey: true }, {}]) {
    const event = new MouseEvent("click", { bubbles: true, cancelable: true, ...keys });
    act(() => void byTestId("link").dispatchEvent(event));
  }
  document.removeEventListener("click", browser);
  // This runs in the capture phase, before the link hears of the click, and does what a button
  // inside the link would do: it has already prevented the default. The link must then keep still,
  // so navigate is still called only once.
  document.addEventListener("click", (event) => event.preventDefault(), { capture: true, once: true });
  click(byTestId("link"));
  expect([isLeftToBrowser, navigate.mock.calls]).toEqual([[true, true, false], [["/b"]]]);
});

test("Tab stops at whatever can be used", () => {
  const stops = ['a href="#"', "button", "input", "select", "textarea", 'span tabindex="0"'];
  // These miss the selector for different reasons: a link without href, an element that takes no
  // focus, disabled controls, and a tabindex of -1, which allows focus from code but is no stop
  // for Tab.
  const others = ["a", "p", "button disabled", "input disabled", "select disabled", 'span tabindex="-1"'];
  const page = document.body.appendChild(document.createElement("div"));
  page.innerHTML = [...stops, ...others].map((tag) => `<${tag}></${tag.split(" ")[0]}>`).join("");
  // Only the text of the opening tag is kept, so that the result can be compared with the strings
  // that the page was built from. The order counts as well: focusableIn gives the stops in
  // document order.
  const found = focusableIn(page).map(({ outerHTML }) => outerHTML.slice(1, outerHTML.indexOf(">")));
  page.remove();
  expect(found).toEqual(stops);
});

// The two buttons after the last one are no stops, one because it is disabled and one because
// focusableIn drops what says it isn't visible. If either counted, going round would end on a
// button that can't take the focus.
test("Tab goes round in the dialog on top", () => {
  const dialog = (name: string) => (
    <ModalShell>
      <button type="button" data-testid={`${name}-first`} />
      <button type="button" data-testid={`${name}-middle`} />
      <button type="button" data-testid={`${name}-last`} />
      <button type="button" disabled />
      <button
        type="button"
        ref={(button) => void (button && Object.assign(button, { checkVisibility: () => false }))}
      />
    </ModalShell>
  );
  const { rerender } = render(dialog("lower"));
  // The dialog has the focus, so that it is read aloud first.
  expect(document.activeElement?.role).toBe("dialog");
  // The dialog element itself has the focus and isn't one of its own stops. Going back from there
  // must still lead to the last stop and not out of the dialog.
  press(document.activeElement!, "Tab", { shiftKey: true });
  expect(document.activeElement).toBe(byTestId("lower-last"));
  // The key press is only an event and moves no focus by itself. Where the dialog steps in, the
  // focus changes; where it leaves the key to the browser, the focus stays on the element that it
  // came from.
  const tab = (from: string, shiftKey: boolean) => {
    byTestId(from).focus();
    press(byTestId(from), "Tab", { shiftKey });
    return document.activeElement?.getAttribute("data-testid");
  };
  expect([tab("lower-last", false), tab("lower-first", true), tab("lower-first", false)]).toEqual([
    "lower-first",
    "lower-last",
    // From the last stop, the browser itself would go on.
    "lower-first",
  ]);
  rerender(
    <>
      {dialog("lower")}
      {dialog("upper")}
    </>,
  );
  // The lower dialog no longer goes round by itself: Tab from its last button leads into the upper
  // one. From the middle of the upper dialog nothing is done, since the browser's own next stop is
  // inside it.
  expect([tab("lower-last", false), tab("upper-middle", false)]).toEqual(["upper-first", "upper-middle"]);
});

/**
 * The position and size are written out as text, so that one string shows all four. The grip lies
 * inside the window, so its mousedown would bubble to the drag handler; a resize must leave the
 * position alone.
 */
function FloatingWindow({ from }: { from?: Point }) {
  const [initialPos, initialSize, minSize] = [
    { x: 50, y: 10 },
    { w: 300, h: 200 },
    { w: 200, h: 100 },
  ];
  const { pos, size, onDragStart, onResizeStart } = useFloatingWindow({ initialPos, initialSize, minSize });
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: as a card that can be moved
    <div data-testid="window" onMouseDown={(press) => onDragStart(press, from)}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: as above */}
      <span data-testid="grip" onMouseDown={(press) => onResizeStart(press, from)} />
      {[pos.x, pos.y, size.w, size.h].join()}
    </div>
  );
}

test("a window that its owner has put somewhere else is dragged and resized from there", () => {
  const { rerender } = render(<FloatingWindow from={{ x: 400, y: 300 }} />);
  const mouse = (target: EventTarget, kind: string, clientX: number, clientY: number) =>
    act(() => void target.dispatchEvent(new MouseEvent(kind, { clientX, clientY, bubbles: true })));
  mouse(byTestId("window"), "mousedown", 410, 310);
  // The press alone already takes over the given place, before any move. From then on the distance
  // from the press is added: 10 to the right and 20 down give 410,320.
  expect(byTestId("window").textContent).toBe("400,300,300,200");
  mouse(document, "mousemove", 420, 330);
  mouse(document, "mouseup", 420, 330);
  expect(byTestId("window").textContent).toBe("410,320,300,200");
  rerender(<FloatingWindow from={{ x: 500, y: 100 }} />);
  mouse(byTestId("grip"), "mousedown", 800, 300);
  expect(byTestId("window").textContent).toBe("500,100,300,200");
  mouse(document, "mousemove", 850, 320);
  mouse(document, "mouseup", 850, 320);
  // The size grows by the distance from the press at 800,300, so 50 and 20 px more make 350 by
  // 220, while the position stays at the one handed over with the press.
  expect(byTestId("window").textContent).toBe("500,100,350,220");
});

test("a window stands where it is kept, in its size", () => {
  render(<DragLayer box={{ x: 0, y: 20, w: 300, h: 200 }} />);
  const { style } = byTestId("drag-layer");
  const box = ["x", "y", "w", "h"].map((side) => style.getPropertyValue(`--drag-${side}`));
  expect(box).toEqual(["0px", "20px", "300px", "200px"]);
});

test("a window is dragged and resized until the release, stays in reach and keeps its least size", () => {
  render(<FloatingWindow />);
  const mouse = (target: EventTarget, kind: string, clientX: number, clientY: number) => {
    act(() => void target.dispatchEvent(new MouseEvent(kind, { clientX, clientY, bubbles: true, cancelable: true })));
    return byTestId("window").textContent;
  };
  // The press is built by hand so that it can be looked at afterwards. Preventing the default of a
  // mousedown is what keeps the browser from moving the focus.
  const pressed = new MouseEvent("mousedown", { clientX: 60, clientY: 20, bubbles: true, cancelable: true });
  byTestId("window").dispatchEvent(pressed);
  // The press doesn't take the focus from a field in the window.
  expect(pressed.defaultPrevented).toBe(true);
  expect(mouse(document, "mousemove", 160, 70)).toBe("150,60,300,200");
  // However far the pointer goes, 100 px of the width and 40 px of the height stay inside the
  // window at the right and at the bottom, and the top and left edges don't go below zero.
  // Otherwise the window could end up where nobody can grab it.
  expect(mouse(document, "mousemove", 9999, -50)).toBe(`${window.innerWidth - 100},0,300,200`);
  expect(mouse(document, "mousemove", -50, 9999)).toBe(`0,${window.innerHeight - 40},300,200`);
  // Back at the point of the press, the window is at 50,10 again, as seen below. The place is
  // worked out from the start of the drag and not from the last limited position, so running into
  // an edge leaves no offset.
  mouse(document, "mousemove", 60, 20);
  expect(document.body.style.userSelect).toBe("none");
  mouse(document, "mouseup", 60, 20);
  expect(document.body.style.userSelect).toBe("");
  // This move comes after the release and must change nothing. Listeners left on the document
  // would go on dragging the window.
  expect(mouse(document, "mousemove", 500, 500)).toBe("50,10,300,200");
  mouse(byTestId("grip"), "mousedown", 350, 210);
  expect(document.body.style.cursor).toBe("nwse-resize");
  expect(mouse(document, "mousemove", 450, 310)).toBe("50,10,400,300");
  // The pointer is 290 px left of and 190 px above the press on the grip, which would leave 10 by
  // 10 px. The least size of 200 by 100 holds instead.
  expect(mouse(document, "mousemove", 60, 20)).toBe("50,10,200,100");
  mouse(document, "mouseup", 60, 20);
  expect(document.body.style.cursor).toBe("");
});

// The detail of a click is its number in a quick series. A double click on the opener puts its
// second half, with detail 2, on the scrim that has just appeared there, and that must not close
// the dialog again.
test("a dialog is dismissed by a press beside it, but not by the second half of the double click that opened it", () => {
  const onDismiss = vi.fn();
  render(
    <ModalShell onDismiss={onDismiss}>
      <p data-testid="text">Text</p>
    </ModalShell>,
  );
  const clickOn = (target: Element, detail: number) =>
    act(() => void target.dispatchEvent(new MouseEvent("click", { bubbles: true, detail })));
  // This click bubbles from the text up to the shell, so the shell has to tell a press on itself
  // from one on its content.
  clickOn(byTestId("text"), 1);
  clickOn(byTestId("modal-shell"), 2);
  expect(onDismiss).not.toHaveBeenCalled();
  clickOn(byTestId("modal-shell"), 1);
  expect(onDismiss).toHaveBeenCalledOnce();
});

test("of quick presses where one button takes another's place, the second is part of a double click, and the third counts", () => {
  keepPressesTogether();
  render(["one", "two"].map((id) => <button key={id} type="button" data-testid={id} />));
  // dispatchEvent returns false when a listener has prevented the default, so true means that the
  // press is let through.
  const isHeard = (id: string, detail: number) =>
    byTestId(id).dispatchEvent(new MouseEvent("mousedown", { bubbles: true, cancelable: true, detail }));
  // The second press falls on another button than the first and is held back as the rest of a
  // double click. The third is let through as meant for the new button, and so is the fourth,
  // which stays on it.
  expect([isHeard("one", 1), isHeard("two", 2), isHeard("two", 3), isHeard("two", 4)]).toEqual([
    true,
    false,
    true,
    true,
  ]);
});

// The names are heard once each although all get a double click, apart from the paging button,
// which is heard twice. It is the one plain button here, without a state such as aria-expanded,
// aria-pressed or data-confirming.
test("a double click opens a menu, takes up the pen, turns a card, saves a file, follows a link and asks whether to delete; of a button that pages on, it is two clicks", () => {
  keepPressesTogether();
  const heard: string[] = [];
  const hear = (name: string) => () => void heard.push(name);
  render(
    <>
      <Flashcard flipped={false} onFlip={hear("flashcard")} />
      <button type="button" data-testid="menu" aria-expanded onClick={hear("menu")} />
      <button type="button" data-testid="pen" aria-pressed onClick={hear("pen")} />
      <DrawerHeader title="Words" actionIconUrl="save" actionTestId="save" onAction={hear("save")} />
      <a href="#help" data-testid="link">
        Help
      </a>
      <button type="button" data-testid="delete" data-confirming onClick={hear("delete")} />
      <button type="button" data-testid="next" onClick={hear("next")} />
    </>,
  );
  byTestId("link").addEventListener("click", hear("link"));
  const pressed = ["flashcard", "menu", "pen", "save", "link", "delete", "next"];
  for (const id of pressed) doubleClick(byTestId(id));
  // The splice empties the list while it hands over the names, so the key presses below start from
  // nothing.
  expect(heard.splice(0)).toEqual([...pressed, "next"]);

  // A held space bar sends repeated keydown events. Only the first may turn the card, or it would
  // flip back and forth for as long as the key is down.
  for (const repeat of [false, true, true]) press(byTestId("flashcard"), " ", { repeat });
  expect(heard).toEqual(["flashcard"]);
});

test("an Enter that is held down or pressed twice presses one button or link, and goes on only in the field that it began in", () => {
  keepPressesTogether();
  render(
    <>
      <a href="#page" data-testid="link">
        Chapter 2
      </a>
      <button type="button" data-testid="button" />
      <textarea data-testid="field" />
      <input data-testid="next-field" />
    </>,
  );
  // The time of each event is set by hand, since the pause between two presses decides the
  // outcome. Each case first moves on by 1000 ms, so that the one before it can't count as its
  // first press.
  let now = 0;
  const isLeftToBrowser = (target: string, repeat: boolean, key = "Enter") => {
    const event = new KeyboardEvent("keydown", { key, repeat, bubbles: true, cancelable: true });
    Object.defineProperty(event, "timeStamp", { value: now });
    return byTestId(target).dispatchEvent(event);
  };
  const held = (...targets: string[]) => {
    now += 1000;
    return targets.map((target, at) => isLeftToBrowser(target, at > 0));
  };
  expect(held("link", "link")).toEqual([true, false]);
  // The focus has moved to a field while Enter was still held, as when a button opens a form. The
  // repeats must not write line breaks there, whereas a hold that began in the field may go on,
  // but not into the next one.
  expect(held("button", "button", "field")).toEqual([true, false, false]);
  expect(held("field", "field", "next-field")).toEqual([true, true, false]);

  // The gap is what counts: a second Enter on another target is dropped after 200 ms and let
  // through after 400 ms. Another key in between, such as Tab, shows that the second press is
  // meant, even when it is quick.
  const pressedAfter = (ms: number, first: string, second: string, between?: string) => {
    now += 1000;
    isLeftToBrowser(first, false);
    if (between) isLeftToBrowser(first, false, between);
    now += ms;
    return isLeftToBrowser(second, false);
  };
  expect(pressedAfter(200, "button", "link")).toBe(false);
  expect(pressedAfter(400, "button", "link")).toBe(true);
  expect(pressedAfter(200, "button", "link", "Tab")).toBe(true);
  expect(pressedAfter(200, "button", "button")).toBe(true);
  // A quick second Enter on the same button is fine, until the button asks for confirmation. From
  // then on it would answer a question that nobody has had time to read.
  byTestId("button").dataset.confirming = "";
  expect(pressedAfter(200, "button", "button")).toBe(false);
  expect(pressedAfter(400, "button", "button")).toBe(true);
  // These three come with no time between them. The second space is dropped as a repeat of the
  // first, while the Enter after it is another key and goes through.
  expect([" ", " ", "Enter"].map((key) => isLeftToBrowser("button", false, key))).toEqual([true, false, true]);
  expect(pressedAfter(200, "field", "button")).toBe(true);
});

// Without onDismiss, neither a click on the shell nor Escape has anything to call, and the dialog
// must still be there with its content.
test("a dialog that has to be answered stays, whatever is pressed", () => {
  render(<ModalShell>Sure?</ModalShell>);
  click(byTestId("modal-shell"));
  press(document.body, "Escape");
  expect(byTestId("modal-shell").textContent).toBe("Sure?");
});

function SwipedPage({ onSwipe }: { onSwipe: (way: string) => void }) {
  // The page is kept in state and not in a ref, because the hook needs the element itself. It gets
  // null in the first render, and setting the state brings the render in which it can attach to
  // the element.
  const [page, setPage] = useState<HTMLElement | null>(null);
  useSwipe(page, { onSwipeLeft: () => onSwipe("left"), onSwipeRight: () => onSwipe("right") });
  return (
    <div ref={setPage} data-testid="page">
      <p data-testid="text">Text</p>
      <button type="button" data-testid="button" />
      <span data-testid="word" data-interactive="" data-word="" />
      <a href="/" data-testid="link">
        Home
      </a>
    </div>
  );
}

// A swipe needs 50 px sideways: 300 to 250 counts, 300 to 251 doesn't. It must not go further down
// than sideways, as 60 against 100 px does. From 24 px beside an edge, 76 px are too few and 100
// px are enough, since the system may use that strip for gestures of its own. Buttons and links
// keep the touch, words don't.
test.each<[string, string, [number, number], [number, number], string[]]>([
  ["to the left", "text", [300, 100], [250, 110], ["left"]],
  ["to the right", "text", [300, 100], [350, 110], ["right"]],
  ["that is too short", "text", [300, 100], [251, 100], []],
  ["that goes down", "text", [300, 100], [360, 200], []],
  ["from the edge", "text", [24, 100], [100, 100], []],
  ["from the edge that is meant", "text", [24, 100], [124, 100], ["right"]],
  ["from the other edge", "text", [window.innerWidth - 24, 100], [window.innerWidth - 100, 100], []],
  ["on a button", "button", [300, 100], [100, 100], []],
  ["on a link", "link", [300, 100], [100, 100], []],
  ["on a word", "word", [300, 100], [100, 100], ["left"]],
])("a swipe %s", (_what, on, from, to, swipes) => {
  const seen: string[] = [];
  render(<SwipedPage onSwipe={(way) => seen.push(way)} />);
  const touch = (kind: string, [clientX, clientY]: [number, number]) => {
    const touches = [{ clientX, clientY }];
    const event = Object.assign(new Event(kind, { bubbles: true }), { touches, changedTouches: touches });
    act(() => void byTestId(on).dispatchEvent(event));
  };
  touch("touchstart", from);
  touch("touchend", to);
  expect(seen).toEqual(swipes);
});

// Each of these goes from 300 to 100 on one line, which would be a clear swipe to the left by its
// distance alone. What rules it out is the selection or the second finger, also when that finger
// comes down later.
test.each([
  ["selects text", true, [[300]]],
  ["is made with two fingers", false, [[300, 400]]],
  ["a second finger joins", false, [[300], [300, 400]]],
])("a swipe that %s turns no page", (_what, selects, starts) => {
  const onSwipe = vi.fn();
  render(<SwipedPage onSwipe={onSwipe} />);
  if (selects) document.getSelection()!.selectAllChildren(byTestId("text"));
  const touch = (kind: string, fingers: number[]) => {
    const touches = fingers.map((clientX) => ({ clientX, clientY: 100 }));
    const event = Object.assign(new Event(kind, { bubbles: true }), { touches, changedTouches: touches });
    act(() => void byTestId("text").dispatchEvent(event));
  };
  for (const fingers of starts) touch("touchstart", fingers);
  touch("touchend", [100]);
  // The selection belongs to the document and not to the rendered page, so it would still be there
  // in the next test and block its swipes.
  document.getSelection()!.removeAllRanges();
  expect(onSwipe).not.toHaveBeenCalled();
});

function Delayed({ input }: { input: string | null }) {
  const { value, pending } = useDelayedValue(input, 300);
  return <p data-testid="delayed">{JSON.stringify([value, pending])}</p>;
}

// The delay starts again with each new value. After 200 ms of a and 200 ms of b nothing is shown,
// as b has waited only 200 of its 300 ms; another 100 ms bring it out. Null needs no wait and
// clears the value at once.
test("a value that is held back isn't shown any more once there is another, or none", () => {
  const { rerender } = render(<Delayed input="a" />);
  const shownAfter = (ms: number, input: string | null) => {
    rerender(<Delayed input={input} />);
    act(() => void vi.advanceTimersByTime(ms));
    return JSON.parse(byTestId("delayed").textContent!);
  };
  expect(shownAfter(200, "a")).toEqual([null, true]);
  expect(shownAfter(200, "b")).toEqual([null, true]);
  expect(shownAfter(100, "b")).toEqual(["b", false]);
  expect(shownAfter(0, null)).toEqual([null, false]);
});

function Overlay({ onEscape }: { onEscape: () => void }) {
  useEscapeKey(onEscape, { capture: true });
  return null;
}

// Here both are mounted in one render, so the overlay can't count on being the newer one. It asks
// for the capture phase instead, which comes before any listener for the bubbling event.
test("what takes Escape before anything else leaves it to the input method while a character is composed", () => {
  const dismissed: string[] = [];
  const dialog = (hasOverlay: boolean) => (
    <ModalShell onDismiss={() => dismissed.push("dialog")}>
      {hasOverlay && <Overlay onEscape={() => dismissed.push("overlay")} />}
    </ModalShell>
  );
  const { rerender } = render(dialog(true));
  press(document.body, "Escape", { isComposing: true });
  press(document.body, "Escape");
  expect(dismissed).toEqual(["overlay"]);
  rerender(dialog(false));
  press(document.body, "Escape");
  expect(dismissed).toEqual(["overlay", "dialog"]);
});

function PlacedPopover({ x = 100, onDismiss }: { x?: number; onDismiss: () => void }) {
  const { popoverRef, adjustedPos, flipped } = usePopoverPlacement({ x, y: 100 }, onDismiss);
  return (
    <div ref={popoverRef} data-testid="placed" data-x={adjustedPos.x} data-y={adjustedPos.y} data-flipped={flipped}>
      <button type="button" data-testid="in-popover" />
    </div>
  );
}

// Before it grows, the popover has no size in the test DOM and fits at 300,100. At 800 by 200 px
// it needs 400 + 12 px on its left, which moves x to 412, and 212 px above, where there are 100,
// so it flips to 100 + 28 = 128.
test("a popover follows the word that it is about, and stays in the window when it grows", () => {
  const tellSizes = observeSizes();
  const onDismiss = vi.fn();
  const { rerender } = render(<PlacedPopover onDismiss={onDismiss} />);
  rerender(<PlacedPopover x={300} onDismiss={onDismiss} />);
  expect(byTestId("placed").dataset.x).toBe("300");
  expect({ ...byTestId("placed").dataset }).toMatchObject({ x: "300", y: "100", flipped: "false" });
  vi.spyOn(byTestId("placed"), "offsetWidth", "get").mockReturnValue(800);
  vi.spyOn(byTestId("placed"), "offsetHeight", "get").mockReturnValue(200);
  // Neither the word nor the props have changed, so no render would measure the popover again. The
  // news of its size has to do that.
  tellSizes();
  // Since the popover has grown, there is no more room for it above.
  expect({ ...byTestId("placed").dataset }).toMatchObject({ x: "412", y: "128", flipped: "true" });
  // Stubbed globals stay in place after a test unless they are put back, and the tests after this
  // one would get them too.
  vi.unstubAllGlobals();
});

test("a popover outlives the press that opens it, and goes with the next one or when Tab leaves it", () => {
  const onDismiss = vi.fn();
  render(
    <>
      <button type="button" data-testid="beside" />
      <PlacedPopover onDismiss={onDismiss} />
    </>,
  );
  // This is the press that opened the popover, still on its way. The popover begins to listen only
  // a little later, or it would be closed by the press that called it up.
  pointer(byTestId("beside"), "pointerdown", 0, 0);
  act(() => void vi.advanceTimersByTime(100));
  // The helper plays the browser's part: the keydown comes first, and the focus moves after it.
  // The popover can only tell where the focus has gone once that is done, so the timers that are
  // due are run at the end.
  const tab = (from: string, to: string) => {
    byTestId(from).focus();
    press(byTestId(from), "Tab");
    byTestId(to).focus();
    act(() => void vi.advanceTimersByTime(0));
  };
  tab("in-popover", "in-popover");
  // A Tab that starts outside the popover is none of its business, even though the focus ends up
  // outside too.
  tab("beside", "beside");
  expect(onDismiss).not.toHaveBeenCalled();
  tab("in-popover", "beside");
  expect(onDismiss).toHaveBeenCalledTimes(1);
  pointer(byTestId("beside"), "pointerdown", 0, 0);
  expect(onDismiss).toHaveBeenCalledTimes(2);
});

// One press must give one call, to the newest handler. A listener that kept the handler it started
// with would tell an old name, and one added anew for each handler without removing the last would
// tell several.
test("a popover whose owner has changed its mind about what to do tells only what holds now", () => {
  const told: string[] = [];
  const popover = (name: string) => <PlacedPopover onDismiss={() => told.push(name)} />;
  const { rerender } = render(popover("at first"));
  // The handler is replaced once before the popover listens, and once after.
  act(() => void vi.advanceTimersByTime(50));
  rerender(popover("then"));
  act(() => void vi.advanceTimersByTime(100));
  rerender(popover("now"));
  act(() => void vi.advanceTimersByTime(100));
  pointer(document.body, "pointerdown", 0, 0);
  expect(told).toEqual(["now"]);
});

// A key pressed on the button bubbles up to the card. If the card took it, speaking a word would
// turn the card as well, so it may react only to keys pressed on itself. Of the three keys sent to
// it, the letter does nothing.
test("a card turns with Enter and the space bar, which a button on it keeps to itself", () => {
  const onFlip = vi.fn();
  render(<Flashcard flipped={false} onFlip={onFlip} front={<button type="button" data-testid="speak" />} />);
  for (const key of ["Enter", " "]) press(byTestId("speak"), key);
  expect(onFlip).not.toHaveBeenCalled();
  for (const key of ["Enter", " ", "a"]) press(byTestId("flashcard"), key);
  expect(onFlip).toHaveBeenCalledTimes(2);
  // The space bar would scroll as well.
  const space = new KeyboardEvent("keydown", { key: " ", bubbles: true, cancelable: true });
  act(() => void byTestId("flashcard").dispatchEvent(space));
  expect(space.defaultPrevented).toBe(true);
});
