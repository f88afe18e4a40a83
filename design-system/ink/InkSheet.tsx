import type { ComponentProps } from "react";

export type SheetEvents = Pick<
  ComponentProps<"svg">,
  "onPointerDown" | "onPointerMove" | "onPointerUp" | "onPointerCancel"
>;

export interface InkSheetProps {
  testId?: string;
  className: string;
  /** The finished strokes, as paths in px. */
  strokes: readonly string[];
  /** The stroke that is being drawn. */
  live: string | null;
  sheetEvents: SheetEvents;
}

/** Paper to write on by hand. Whoever shows it keeps the strokes. */
export function InkSheet({ testId, className, strokes, live, sheetEvents }: InkSheetProps) {
  return (
    <svg data-testid={testId} className={className} aria-hidden="true" {...sheetEvents}>
      {strokes.map((d, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: strokes are only ever added at the end
        <path key={at} d={d} />
      ))}
      {live && <path d={live} />}
    </svg>
  );
}
