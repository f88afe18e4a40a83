/*
 * Draws a row of buttons for grading, one for each grade passed in, in the given order. It keeps
 * no record of the choice; the grade's own callback reports it.
 */
import { mergeClassNames } from "../foundations/markup.ts";
import { usePaperOr } from "../foundations/PaperContext.ts";

export interface Grade {
  /**
   * Serves as the React key as well, so a tone may appear only once in a row.
   */
  tone: "again" | "fuzzy" | "good";
  label: string;
  testId?: string;
  onSelect: () => void;
}

export interface GradeRowProps {
  grades: Grade[];
  size?: "compact" | "wide";
  paper?: "light" | "night";
  className?: string;
  /** The name by which the tour points at it. */
  tourKey?: string;
}

export function GradeRow({ grades, size = "compact", paper, className, tourKey }: GradeRowProps) {
  return (
    <div
      data-testid="grade-row"
      data-tour-target={tourKey}
      className={mergeClassNames("grade-row", className)}
      data-size={size}
      data-paper={usePaperOr(paper) ?? "light"}
    >
      {grades.map(({ tone, label, testId, onSelect }) => (
        <button
          key={tone}
          type="button"
          data-testid={testId ?? `grade-${tone}`}
          className="grade-row-button corvane-ia"
          data-grade={tone}
          onClick={(event) => {
            // Keeps the click from React handlers further up, so that grading doesn't also trigger
            // what a click on the surrounding element does.
            event.stopPropagation();
            onSelect();
          }}
        >
          {label}
        </button>
      ))}
    </div>
  );
}
