// @vitest-environment happy-dom
import { act } from "react";
import { beforeEach, expect, test, vi } from "vitest";
import { SearchBox } from "../controls/SearchBox.tsx";
import { byTestId, click, render, settle } from "../testing/render.ts";
import {
  centerOf,
  dispatchSyntheticClick,
  findVisible,
  hasSkeleton,
  isAnimating,
  setNativeValue,
  showTapRipple,
} from "./pageDriver.ts";
import { placeTourBubble, spotlightBox } from "./placeTourBubble.ts";
import { TourBubble, type TourBubbleProps } from "./TourBubble.tsx";

/**
 * The size that the mocked layer has in all layout tests; the expected numbers below follow from
 * it. A card 292 wide can start at 692 at most, since 1000 - 292 - 16 = 692.
 */
const FRAME = { fw: 1000, fh: 800 };

// A card beside its target needs 292 + 15 = 307 px there. With the target at 500 it fits on the
// left, at 500 - 307 = 193; with 100 px on the left it moves over to 100 + 100 + 15 = 215. In the
// last case neither side has more than 20 px, so the card is centred at 20 + (960 - 292) / 2 = 354
// and reaches over the lower edge, with its bottom at 800 - 760 + 15 = 55.
test.each([
  ["beside it", { l: 500, t: 300, w: 100, h: 40 }, "left", { x: 193, mid: 320, fits: true, side: "left" }],
  ["on the other side", { l: 100, t: 300, w: 100, h: 40 }, "left", { x: 215, mid: 320, fits: true, side: "right" }],
  [
    "where it isn't too wide",
    { l: 500, t: 300, w: 300, h: 40 },
    "right",
    { x: 193, mid: 320, fits: true, side: "left" },
  ],
  ["under it", { l: 900, t: 20, w: 80, h: 40 }, "below", { x: 692, t: 75, fits: true, side: "below" }],
  ["not at the very edge", { l: 5, t: 20, w: 80, h: 40 }, "below", { x: 16, t: 75, fits: true, side: "below" }],
  ["over its lower edge", { l: 20, t: 60, w: 960, h: 700 }, "right", { x: 354, b: 55, fits: false }],
] as const)("the card stands %s", (_name, box, side, expected) => {
  expect(placeTourBubble({ ...box, ...FRAME }, side)).toEqual(expected);
});

// Below the target 800 - 620 = 180 px are free. A card of 140 needs 155 and fits; one of 200 needs
// 215, and the 60 px above are too few as well, so it covers the target's lower edge instead.
test("a high card doesn't stand where it would end below the window", () => {
  const library = { l: 20, t: 60, w: 960, h: 560, ...FRAME };
  expect(placeTourBubble(library, "below", 140)).toMatchObject({ t: 635, fits: true });
  expect(placeTourBubble(library, "below", 200)).toMatchObject({ b: 195, fits: false });
});

test("the light is a little larger than its target, and ends with the window", () => {
  // The left edge would be 2 - 6 = -4 and is held at 0. The width is taken from the right edge,
  // 58, minus that held edge, so the light doesn't grow by what was cut off.
  expect(spotlightBox({ l: 2, t: 100, w: 50, h: 20, ...FRAME })).toEqual({ left: 0, top: 96, width: 58, height: 28 });
});

test("a tap is what a mouse would do", () => {
  const seen: object[] = [];
  const button = document.body.appendChild(document.createElement("i"));
  for (const kind of ["pointerdown", "mousedown", "pointerup", "mouseup", "click"]) {
    button.addEventListener(kind, (event) => {
      const { type, clientX, clientY, bubbles, cancelable } = event as MouseEvent;
      seen.push({ type, clientX, clientY, bubbles, cancelable });
    });
  }
  // The element is no button and has no behaviour of its own, so whatever the listeners record
  // comes from the dispatched events.
  dispatchSyntheticClick(button, { x: 3, y: 4 });
  const place = { clientX: 3, clientY: 4, bubbles: true, cancelable: true };
  const kinds = ["pointerdown", "mousedown", "pointerup", "mouseup", "click"];
  // The order counts as much as the kinds: comparing the whole list also fails on an extra or a
  // doubled event. Each event has to bubble, since React listens at the root and not at the
  // element.
  expect(seen).toEqual(kinds.map((type) => ({ type, ...place })));
});

test("what a hand types into a field is typed for the program, too", () => {
  const onChange = vi.fn();
  render(<SearchBox testId="search" value="" onChange={onChange} placeholder="Search" />);
  // React compares an input's value with the last one it recorded and skips the change event when
  // both are equal. A plain assignment updates that record too, so the value has to arrive in a
  // way that React notices.
  act(() => setNativeValue(byTestId<HTMLInputElement>("search"), "Kafka"));
  expect(onChange.mock.calls).toEqual([["Kafka"]]);
});

test("what moves, lies in something that moves, or holds it, doesn't stand still yet", () => {
  class KeyframeEffect {
    target: Element | undefined;
  }
  // The effects below are instances of this class, under the global name that the browser's own
  // keyframe effects have.
  vi.stubGlobal("KeyframeEffect", KeyframeEffect);
  render(
    <>
      <div data-testid="card">
        <i data-testid="word" />
      </div>
      <i data-testid="beside" />
    </>,
  );
  // Replaces the document's list of animations with a single one on the given element, then
  // returns which of the three elements count as moving.
  const movingWhile = (playState: string, target: string) => {
    const effect = Object.assign(new KeyframeEffect(), { target: byTestId(target) });
    Object.assign(document, { getAnimations: () => [{ playState, effect }] });
    return ["card", "word", "beside"].filter((name) => isAnimating(byTestId(name)));
  };
  // Movement counts in both directions: a moving card carries its word along, and a moving word
  // makes its card unsettled. The sibling stays out of it, and a finished animation no longer
  // counts even though it is still listed.
  expect([movingWhile("running", "card"), movingWhile("running", "word"), movingWhile("finished", "card")]).toEqual([
    ["card", "word"],
    ["card", "word"],
    [],
  ]);
  vi.unstubAllGlobals();
});

test("what holds an empty place isn't there yet", () => {
  render(
    <>
      <div data-testid="page">
        <p data-testid="reader-skeleton" />
      </div>
      <div data-testid="shelf" />
    </>,
  );
  // The skeleton is recognised inside the page by its test id alone, as the paragraph has no class
  // or content. An empty element without one counts as ready.
  expect(["page", "shelf"].map((name) => hasSkeleton(byTestId(name)))).toEqual([true, false]);
});

/** The boxes of elements, by tour target: this document lays nothing out. */
const boxes = new Map<string, DOMRect>();
// Runs before each test in this file, so a test only has to enter the boxes that matter to it.
// Elements without an entry, the layer among them, get the full frame of 1000 × 800.
beforeEach(() => {
  boxes.clear();
  vi.spyOn(Element.prototype, "getBoundingClientRect").mockImplementation(function (this: Element) {
    // Every box is shifted by the same 30 and 20, so the shift cancels out once the layer's corner
    // is subtracted. Code that took window coordinates for layer coordinates would be off by just
    // that much.
    const { x, y, width, height } =
      boxes.get((this as HTMLElement).dataset.tourTarget ?? "") ?? new DOMRect(0, 0, FRAME.fw, FRAME.fh);
    // The tour's layer doesn't begin at the window's corner.
    return new DOMRect(x + 30, y + 20, width, height);
  });
  // The hook takes the card's offsetParent as the layer and measures nothing without one, so the
  // getter has to name an element here.
  Object.defineProperty(HTMLElement.prototype, "offsetParent", { configurable: true, get: () => document.body });
});

test("a step points at the first of its targets that is there", () => {
  boxes.set("found", new DOMRect(500, 300, 100, 40));
  // It is in the document but has no width, and a target needs at least 1 px both ways to be
  // usable. As its height isn't 0, the search doesn't go on to a first child either.
  boxes.set("empty", new DOMRect(0, 0, 0, 20));
  render(
    <>
      <span data-tour-target="empty" />
      <span data-tour-target="found" />
      <TourBubble
        target="missing"
        fallback={[
          { target: "empty", side: "below" },
          { target: "found", side: "right" },
        ]}
        title="Tap a word"
      />
    </>,
  );
  // The side comes from the chosen fallback as well: to the right of the target is 500 + 100 + 15
  // = 615.
  expect(byTestId("tour-frame").style.getPropertyValue("--tour-l")).toBe("615px");
  const light = ["l", "t", "w", "h"].map((side) => byTestId("tour-spot").style.getPropertyValue(`--spot-${side}`));
  // The light reaches 6 px past the target at the left and right and 4 px above and below: 500 - 6
  // = 494 and 100 + 12 = 112, 300 - 4 = 296 and 40 + 8 = 48.
  expect(light).toEqual(["494px", "296px", "112px", "48px"]);
});

test.each<[string, DOMRect, Partial<TourBubbleProps>, object]>([
  ["beside its target", new DOMRect(500, 300, 100, 40), {}, { left: "193px", top: "320px", mid: true, arrow: "left" }],
  [
    "on the side with room",
    new DOMRect(100, 300, 100, 40),
    {},
    { left: "215px", top: "320px", mid: true, arrow: "right" },
  ],
  [
    "above its target",
    new DOMRect(500, 300, 100, 40),
    { side: "above" },
    { left: "500px", bottom: "515px", arrow: "above" },
  ],
  // The card is 200 px high, and would end below the window.
  ["over its target", new DOMRect(20, 60, 960, 560), { side: "below" }, { left: "354px", bottom: "195px" }],
  [
    "over the bar at the foot",
    new DOMRect(10, 60, 300, 40),
    { mob: true, safeBottom: 80 },
    { left: "0px", bottom: "80px" },
  ],
])("the card stands %s, with its arrow on that", (_where, box, props, place) => {
  // Stands in for the measured card, which replaces the assumed height of 140. Above a target at
  // 300 the card needs 200 + 15 = 215 px and fits, with its bottom at 800 - 300 + 15 = 515.
  vi.spyOn(HTMLElement.prototype, "offsetHeight", "get").mockReturnValue(200);
  boxes.set("target", box);
  render(
    <>
      <span data-tour-target="target" />
      <TourBubble target="target" title="Upload" {...props} />
    </>,
  );
  const { style, dataset } = byTestId("tour-frame");
  const at = (side: string) => style.getPropertyValue(`--tour-${side}`);
  // Each row of the table names only what differs from the defaults spread in before it, so an
  // edge that is set unexpectedly, or an arrow on a card that covers its target, fails the test.
  expect({
    left: at("l"),
    top: at("t"),
    bottom: at("b"),
    mid: dataset.mid === "",
    arrow: document.querySelector<HTMLElement>(".tour-arrow")!.dataset.side,
  }).toEqual({ top: "auto", bottom: "auto", mid: false, arrow: undefined, ...place });
  // Takes back the fixed card height, which later tests would otherwise measure. The mocked boxes
  // go with it, and are set up anew before the next test.
  vi.restoreAllMocks();
});

test("while the next step is on its way, what surrounded a small target is dark altogether", () => {
  boxes.set("button", new DOMRect(500, 300, 100, 40));
  const tour = (waiting: boolean) => (
    <>
      <span data-tour-target="button" />
      <TourBubble target="button" title="Upload" waiting={waiting} />
    </>
  );
  const { rerender } = render(tour(false));
  // Collects the flag of every light on the page, so the comparison also shows that there is
  // exactly one before and during the wait. An empty string means that the attribute is there,
  // undefined that it isn't.
  const lights = () =>
    Array.from(document.querySelectorAll<HTMLElement>(".tour-spot"), ({ dataset }) => dataset.waiting);
  const before = lights();
  rerender(tour(true));
  expect([before, lights()]).toEqual([[undefined], [""]]);
});

test("where nothing is there to point at, no light falls on the page", () => {
  // Has to come before the first render, or the card's waiting time would run on the real clock.
  vi.useFakeTimers();
  render(<TourBubble target="missing" title="Tap a word" />);
  expect(document.querySelector('[data-testid="tour-spot"]')).toBeNull();
  // The target may still come, and the page can't be pressed meanwhile.
  const isHiddenAfter = (ms: number) => {
    act(() => void vi.advanceTimersByTime(ms));
    return byTestId("tour-frame").hasAttribute("data-unplaced");
  };
  // The calls add up: the card is still hidden after 1499 ms and shows with the next one, at 1500.
  // The shield is there from the start.
  expect([byTestId("tour-shield").isConnected, isHiddenAfter(1499), isHiddenAfter(1)]).toEqual([true, true, false]);
  const { style } = byTestId("tour-frame");
  // With no target the spot is the whole layer, so the card is centred at (1000 - 292) / 2 = 354.
  // Its bottom would be 0 + 15, which is raised to the margin of 16.
  expect([style.getPropertyValue("--tour-l"), style.getPropertyValue("--tour-b")]).toEqual(["354px", "16px"]);
  vi.useRealTimers();
});

test("while the next step is on its way, the light stays where it was; a dialog needs none", () => {
  boxes.set("shelf", new DOMRect(50, 60, 900, 700));
  const tour = (props: Partial<TourBubbleProps>) => (
    <>
      <span data-tour-target="shelf" />
      <span data-tour-target="dialog" />
      <TourBubble target="shelf" title="Your shelf" {...props} />
    </>
  );
  const { rerender } = render(tour({}));
  // Renders the same bubble again with other props, so each call starts from what the one before
  // left behind. The first waiting step below can only keep the light that the initial render put
  // on the shelf, at 50 - 6 = 44.
  const shown = (props: Partial<TourBubbleProps>) => {
    rerender(tour(props));
    const left = document.querySelector<HTMLElement>("[data-testid=tour-spot]")?.style.getPropertyValue("--spot-l");
    return [left, byTestId("tour-frame").hasAttribute("data-unplaced")];
  };
  expect(shown({ target: "missing", waiting: true })).toEqual(["44px", true]);
  expect(shown({ waiting: true })).toEqual(["44px", true]);
  expect(shown({})).toEqual(["44px", false]);
  // The flag that counts is that of the target actually found, not that of the one asked for
  // first. The dialog has no entry in the boxes and thus gets the full frame, which makes it
  // usable.
  expect(shown({ target: "missing", fallback: [{ target: "dialog", side: "left", modal: true }] })[0]).toBeUndefined();
  // In place of a dialog that isn't open, what opens it lies in the light.
  expect(shown({ target: "missing", modal: true, fallback: [{ target: "shelf", side: "left" }] })[0]).toBe("44px");
});

test("the card follows what it points at, also when that has no box of its own", async () => {
  // A box of 0 × 0 makes the hook measure the first child instead, here the button.
  boxes.set("wrapper", new DOMRect());
  boxes.set("button", new DOMRect(500, 300, 100, 40));
  render(
    <>
      <div data-tour-target="wrapper">
        <button type="button" data-tour-target="button" />
      </div>
      <TourBubble target="wrapper" title="Upload" />
    </>,
  );
  const left = () => byTestId("tour-spot").style.getPropertyValue("--spot-l");
  expect(left()).toBe("494px");
  boxes.set("button", new DOMRect(600, 300, 100, 40));
  // Changing the map is invisible to the page, so something has to set off a new measurement. Here
  // it is a change within the card, whose effect arrives only after a wait.
  byTestId("tour-bubble").append(document.createElement("p"));
  await settle();
  expect(left()).toBe("594px");
  boxes.set("button", new DOMRect(700, 300, 100, 40));
  // The end of an animation on the frame measures again as well, and at once: nothing is awaited
  // before the next check.
  act(() => void byTestId("tour-frame").dispatchEvent(new Event("animationend")));
  expect(left()).toBe("694px");
});

// The card goes to the end of the window away from the target: to the bottom for one at 60, to the
// top for one at 700.
test.each([
  ["at the top", 60, { top: "auto", bottom: "15px" }],
  ["at the bottom", 700, { top: "50px", bottom: "auto" }],
])("in a narrow window the card leaves a target %s free", (_where, y, place) => {
  const onSkip = vi.fn();
  boxes.set("target", new DOMRect(10, y, 300, 40));
  render(
    <>
      <span data-tour-target="target" />
      <TourBubble mob target="target" title="Upload" onSkip={onSkip} />
    </>,
  );
  const { style } = byTestId("tour-frame");
  expect({ top: style.getPropertyValue("--tour-t"), bottom: style.getPropertyValue("--tour-b") }).toEqual(place);
  click(byTestId("tour-skip"));
  expect(onSkip).toHaveBeenCalledOnce();
});

test("a hand presses only what can be seen, and leaves no trace of it", () => {
  // With the shift of 20, the first box spans -30 to -21 and the last begins 20 px below the
  // window's lower edge; only the middle one lies inside.
  for (const [place, y] of Object.entries({ above: -50, in: 300, below: innerHeight }))
    boxes.set(place, new DOMRect(0, y, 9, 9));
  boxes.set("empty", new DOMRect(0, 300, 0, 9));
  render(
    <>
      <div data-testid="tour-bubble">
        <i data-tour-target="in" />
      </div>
      {["above", "below", "empty", "in"].map((place) => (
        <b key={place} data-tour-target={place} />
      ))}
    </>,
  );
  // The i in the bubble comes first in the document and has a usable box, yet is passed over
  // because it belongs to the tour itself.
  const target = findVisible("i, b")!;
  expect(target).toBe(document.querySelector("b[data-tour-target=in]"));
  // The exact middle is 30 + 4.5 and 320 + 4.5; both are rounded up to whole pixels.
  expect(centerOf(target)).toEqual({ x: 35, y: 325 });
  // No element lies at the point, and the ripple has to appear all the same. It is removed when
  // its animation ends, so the test ends that by hand.
  Object.assign(document, { elementFromPoint: () => null });
  showTapRipple({ x: 1, y: 1 });
  const ripple = document.querySelector(".tour-tap");
  ripple?.dispatchEvent(new Event("animationend"));
  expect([ripple === null, document.querySelector(".tour-tap")]).toEqual([false, null]);
});
