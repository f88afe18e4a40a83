/*
 * Draws a four-petalled flower as a decorative SVG, marked with the surrounding paper.
 */
import { usePaper } from "./PaperContext.ts";

/**
 * Points up from the origin, which the viewBox centres, so a plain rotate() is enough to place the
 * other three.
 */
const PETAL = "M0 -3C2 -6 2 -9 0 -10C-2 -9 -2 -6 0 -3Z";
const QUARTERS = [0, 90, 180, 270];

/** The printer's flower that closes a chapter or fills a pause. */
export function Ornaments({ size }: { size?: string }) {
  return (
    <svg
      data-testid="ornaments"
      className="ornament-cross"
      viewBox="-12 -12 24 24"
      aria-hidden="true"
      data-size={size}
      data-paper={usePaper()}
    >
      {QUARTERS.map((angle) => (
        <path key={angle} d={PETAL} transform={`rotate(${angle})`} />
      ))}
      <path d="M0 -3L3 0L0 3L-3 0Z" />
    </svg>
  );
}
