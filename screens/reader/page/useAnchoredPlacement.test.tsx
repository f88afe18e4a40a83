// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { byTestId, render } from "#design/testing/render.ts";
import { useAnchoredPlacement } from "./useAnchoredPlacement.ts";

function Bar({ x }: { x: number }) {
  return <div ref={useAnchoredPlacement("selectionBar", { x, y: 190, w: 60, h: 20 })} data-testid="bar" />;
}

test("a bar stands beside its passage on a page that was scrolled, and clear of an open panel", () => {
  const sizes = { offsetWidth: 200, offsetHeight: 40 };
  for (const [name, value] of Object.entries(sizes)) {
    vi.spyOn(HTMLElement.prototype, name as keyof typeof sizes, "get").mockReturnValue(value);
  }
  Object.defineProperty(HTMLElement.prototype, "offsetParent", {
    configurable: true,
    get(this: HTMLElement) {
      return this.closest("section");
    },
  });
  vi.spyOn(Element.prototype, "getBoundingClientRect").mockReturnValue(new DOMRect(100, 50, 600, 300));
  vi.spyOn(Element.prototype, "scrollTop", "get").mockReturnValue(40);
  const placeOf = (x: number, covered = 0) => {
    // The style sheet's.
    vi.spyOn(window, "getComputedStyle").mockReturnValue({ getPropertyValue: () => `${covered}px` } as never);
    rerender(
      <section key={covered}>
        <Bar x={x} />
      </section>,
    );
    const { style } = byTestId("bar");
    return [style.getPropertyValue("--el-sel-x"), style.getPropertyValue("--el-sel-y")];
  };
  const { rerender } = render(null);
  expect(placeOf(370)).toEqual(["200px", "132px"]);
  expect(placeOf(640)).toEqual(["388px", "132px"]);
  expect(placeOf(640, 100)).toEqual(["288px", "132px"]);
  vi.restoreAllMocks();
});
