// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { byTestId, observeSizes, render } from "#design/testing/render.ts";
import { useAnchoredPlacement } from "./useAnchoredPlacement.ts";

/**
 * The mocked getters read this object at each call, so a test can resize the card by changing it.
 */
const size = { offsetWidth: 200, offsetHeight: 40 };

type Kind = Parameters<typeof useAnchoredPlacement>[0];

function Bar({ x, y = 190, kind = "selectionBar" }: { x: number; y?: number; kind?: Kind }) {
  return <div ref={useAnchoredPlacement(kind, { x, y, w: 60, h: 20 })} data-testid="bar" />;
}

beforeEach(() => {
  for (const side of ["offsetWidth", "offsetHeight"] as const) {
    vi.spyOn(HTMLElement.prototype, side, "get").mockImplementation(() => size[side]);
  }
  // Stands in for layout by making the enclosing section the container. It must be configurable,
  // because it is defined again before each test and restoreAllMocks doesn't remove it.
  Object.defineProperty(HTMLElement.prototype, "offsetParent", {
    configurable: true,
    get(this: HTMLElement) {
      return this.closest("section");
    },
  });
  vi.spyOn(Element.prototype, "getBoundingClientRect").mockReturnValue(new DOMRect(100, 50, 600, 300));
  vi.spyOn(Element.prototype, "scrollTop", "get").mockReturnValue(40);
  // The container has a scrollbar on its left.
  vi.spyOn(HTMLElement.prototype, "clientLeft", "get").mockReturnValue(15);
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

const place = () => ["--el-sel-x", "--el-sel-y"].map((name) => byTestId("bar").style.getPropertyValue(name));

test("a bar stands beside its passage on a page that was scrolled, and clear of an open panel", () => {
  // The key remounts the bar when the covered width changes; with the same x the effect wouldn't
  // run again. For x 640 the rightmost place is 600 - 200 - 12 = 388, less 15 for the scrollbar
  // gives 373, and 100 covered pixels make it 273.
  const placeOf = (x: number, covered = 0) => {
    // The style sheet would tell how much a panel covers.
    vi.spyOn(window, "getComputedStyle").mockReturnValue({ getPropertyValue: () => `${covered}px` } as never);
    rerender(
      <section key={covered}>
        <Bar x={x} />
      </section>,
    );
    return place();
  };
  const { rerender } = render(null);
  expect(placeOf(370)).toEqual(["185px", "132px"]);
  expect(placeOf(640)).toEqual(["373px", "132px"]);
  expect(placeOf(640, 100)).toEqual(["273px", "132px"]);
});

test("a bar that had to grow to the other side stays there when it shrinks", () => {
  const tellSizes = observeSizes();
  render(
    <section>
      <Bar x={370} y={140} />
    </section>,
  );
  // The box's middle is at 100 in the container. A height of 40 fits above at 42, plus 40 scrolled
  // is 82. A height of 100 would begin at -18, so it goes below at 118, which gives 158, and that
  // side is kept afterwards.
  const tops = [40, 100, 40].map((height) => {
    size.offsetHeight = height;
    tellSizes();
    return place()[1];
  });
  expect(tops).toEqual(["82px", "158px", "158px"]);
});

// The whole style text is compared, so a kind that wrote another's variables would fail. Below is
// 168 + 40 = 208, above 92 + 40 = 132.
test.each([
  ["wordCard", "--el-pop-x: 185px; --el-pop-y: 208px;"],
  ["inkPad", "--el-ink-pad-x: 185px; --el-ink-pad-y: 208px;"],
  ["recallAnswer", "--recall-x: 185px; --recall-y: 208px;"],
  ["selectionBar", "--el-sel-x: 185px; --el-sel-y: 132px;"],
] as const)("what is asked about a passage leaves it free: %s", (kind, style) => {
  render(
    <section>
      <Bar x={370} kind={kind} />
    </section>,
  );
  expect(byTestId("bar").style.cssText).toBe(style);
});
