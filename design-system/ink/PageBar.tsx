import type { ReactNode } from "react";
import { usePaper } from "../foundations/PaperContext.ts";

interface PageBarProps {
  testId: string;
  place: "top" | "bottom" | "above-bottom";
  /** Whether the bar says what has just happened, which is then read aloud. */
  isStatus?: boolean;
  children: ReactNode;
}

/** A bar that floats over the page, in its middle. */
export function PageBar({ testId, place, isStatus, children }: PageBarProps) {
  return (
    <div className="page-bar-slot" data-place={place}>
      <div
        data-testid={testId}
        className="floating-bar page-bar"
        data-paper={usePaper()}
        data-place={place}
        data-interactive=""
        role={isStatus ? "status" : undefined}
      >
        {children}
      </div>
    </div>
  );
}
