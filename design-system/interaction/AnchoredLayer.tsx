/*
 * Renders its children in a div whose position reaches the stylesheet as CSS variables. After each
 * change of the point or alignment it measures itself, has `placePopover` correct the horizontal
 * place and renders again with the result. The vertical place is passed on as given.
 */
import { type ReactNode, type Ref, useImperativeHandle, useLayoutEffect, useRef, useState } from "react";
import { cssVars, mergeClassNames } from "../foundations/markup.ts";
import { placePopover, viewportSize } from "./placePopover.ts";

export interface AnchoredLayerProps {
  layerRef?: Ref<HTMLDivElement>;
  x?: number;
  y?: number;
  flipped?: boolean;
  dock?: "bottom-left";
  align?: "corner";
  className?: string;
  testId?: string;
  children?: ReactNode;
}

const px = (value: number | undefined) => (value === undefined ? undefined : `${value}px`);

/** Floats over the page at a point and never leaves the viewport sideways. */
export function AnchoredLayer({
  layerRef,
  x,
  y,
  flipped,
  dock,
  align,
  className,
  testId,
  children,
}: AnchoredLayerProps) {
  const element = useRef<HTMLDivElement>(null);
  // Holds the corrected `x`; the raw one serves until there is a correction.
  const [placedX, setPlacedX] = useState(x);
  useImperativeHandle(layerRef, () => element.current!, []);

  // A layout effect runs before the browser paints, so the uncorrected place isn't seen.
  useLayoutEffect(() => {
    const layer = element.current;
    if (layer === null || x === undefined || y === undefined) return;
    const size = { width: layer.offsetWidth, height: layer.offsetHeight };
    if (align !== "corner") {
      setPlacedX(placePopover({ x, y }, size, viewportSize()).x);
      return;
    }
    // The point is the layer's left edge here, half a width off its centre.
    const centre = placePopover({ x: x + size.width / 2, y }, size, viewportSize()).x;
    // Turns the centre back into a left edge: at `x` 100 and a width of 200, the centre 200 goes
    // in, and if it needn't move, 100 comes out.
    setPlacedX(centre - size.width / 2);
  }, [x, y, align]);

  return (
    <div
      ref={element}
      data-testid="anchored-layer"
      data-instance={testId}
      data-interactive=""
      data-anchored={x !== undefined && y !== undefined && dock === undefined ? "true" : undefined}
      data-flipped={flipped ? "true" : undefined}
      data-dock={dock}
      data-align={align}
      className={mergeClassNames("anchored-layer", className)}
      style={cssVars({ "--anchor-x": px(placedX ?? x), "--anchor-y": px(y) })}
    >
      {children}
    </div>
  );
}
