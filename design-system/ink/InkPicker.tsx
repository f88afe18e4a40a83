/*
 * Picks a colour by a field for saturation and brightness and a slider for hue. The ink is owned
 * by the caller: each pick is turned into hex, reported, and read back from the `ink` prop on the
 * next render. Only the hue is also kept here, together with the ink it was picked for, because
 * hex can't carry the hue of a grey.
 */
import { type PointerEvent, useState } from "react";
import { cssVars } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";
import { clampToOne, type Hsv, hexToHsv, hsvToHex } from "./hsv.ts";

export interface InkPickerProps {
  /** "#rrggbb". */
  ink: string;
  /**
   * Called for the press, for each captured move and for each change of the slider, so it should
   * be cheap.
   */
  onColor: (ink: string) => void;
  /** A word to see the ink on. */
  sample: string;
  hueLabel: string;
}

/** Any colour, for pens and highlighters. */
export function InkPicker({ ink, onColor, sample, hueLabel }: InkPickerProps) {
  const { h, s, v } = hexToHsv(ink);
  // A grey has no hue of its own: the chosen one is kept for the moment when it gets colour again.
  const [picked, setPicked] = useState({ ink, hue: h });
  // The kept hue counts only while `ink` is exactly the string that was last picked. White picked
  // at hue 120 stays at 120, though its hex has no hue; an ink chosen elsewhere doesn't match and
  // brings its own.
  const hue = picked.ink === ink ? picked.hue : h;

  const pick = (color: Hsv) => {
    const next = hsvToHex(color);
    // Stores the hex that is about to be reported, so that the comparison holds when the caller
    // passes it back.
    setPicked({ ink: next, hue: color.h });
    onColor(next);
  };
  const pickAtPointer = ({ currentTarget, clientX, clientY }: PointerEvent) => {
    const { left, top, width, height } = currentTarget.getBoundingClientRect();
    // Left to right is saturation, and brightness falls from top to bottom. In a field of 200 by
    // 100 at (100, 100), a pointer at (300, 150) gives s 1 and v 0.5. Clamping keeps a pointer
    // outside the field at its edge.
    pick({ h: hue, s: clampToOne((clientX - left) / width), v: 1 - clampToOne((clientY - top) / height) });
  };

  return (
    <div
      data-testid="ink-picker"
      className="ink-picker"
      data-paper={usePaper()}
      style={cssVars({
        "--ink-color": ink,
        "--ink-hue": hsvToHex({ h: hue, s: 1, v: 1 }),
        "--ink-s": `${s * 100}%`,
        "--ink-v": `${v * 100}%`,
      })}
    >
      <div
        data-testid="ink-field"
        className="ink-field"
        onPointerDown={(event) => {
          // With the capture, the moves of a drag still come to the field after the pointer has
          // left it.
          event.currentTarget.setPointerCapture(event.pointerId);
          pickAtPointer(event);
        }}
        onPointerMove={(event) => {
          // The capture doubles as the sign that a drag is going on, so hovering doesn't change
          // the colour.
          if (event.currentTarget.hasPointerCapture(event.pointerId)) pickAtPointer(event);
        }}
      >
        <span className="ink-field-knob" />
      </div>
      <input
        type="range"
        data-testid="ink-hue"
        className="ink-hue"
        aria-label={hueLabel}
        min={0}
        max={360}
        value={Math.round(hue)}
        onChange={(event) => pick({ h: Number(event.target.value), s, v })}
      />
      <p className="ink-readout">
        <span className="ink-sample" data-tool="pen">
          {sample}
        </span>
        <span className="ink-sample" data-tool="highlighter">
          {sample}
        </span>
        <span data-testid="ink-hex" className="ink-hex">
          {ink}
        </span>
      </p>
    </div>
  );
}
