/*
 * Lays out verb forms as a grid of persons by tenses, or a skeleton while they load. The cells are
 * flat children in reading order, so the column count handed to CSS has to match them.
 */
import { Fragment } from "react";
import { cssVars, flagAttr } from "../foundations/markup.ts";
import { Skeleton } from "../foundations/Skeleton.tsx";

export interface ConjugationRow {
  /**
   * Also the key of its row, so it must not occur twice.
   */
  person: string;
  /** The forms, one for each tense, in the order of the heads. */
  forms: readonly { stem: string; ending: string }[];
}

export interface ConjugationGridProps {
  /** The heads of the columns; none where each row is a tense of its own. */
  tenses: readonly string[];
  rows: readonly ConjugationRow[];
  paper?: string;
  testId?: string;
}

/**
 * The skeleton takes over the grid's test id, so the same id is found in both states.
 */
export function ConjugationTable({ loading, ...grid }: ConjugationGridProps & { loading?: boolean }) {
  return (
    <div className="u-contents" data-testid="conjugation-table">
      {loading ? <Skeleton className="conjugation-loading" data-testid={grid.testId} /> : <ConjugationGrid {...grid} />}
    </div>
  );
}

/**
 * With two tenses, an empty corner cell comes first, above the persons. Without tenses there is
 * neither corner nor head, and forms are keyed by their place instead of their tense.
 */
export function ConjugationGrid({ tenses, rows, paper, testId }: ConjugationGridProps) {
  return (
    <div
      data-testid={testId}
      className="conjugation-grid"
      data-tenses={tenses.length > 1 ? "2" : undefined}
      data-headless={flagAttr(tenses.length === 0)}
      data-paper={paper}
      style={cssVars({ "--tense-count": tenses.length })}
    >
      {tenses.length > 0 && <span />}
      {tenses.map((tense) => (
        <span key={tense} className="conjugation-tense">
          {tense}
        </span>
      ))}
      {rows.map(({ person, forms }) => (
        <Fragment key={person}>
          <span className="conjugation-person">{person}</span>
          {forms.map(({ stem, ending }, place) => (
            <span key={tenses[place] ?? place} className="conjugation-form">
              {stem}
              <span className="conjugation-ending">{ending}</span>
            </span>
          ))}
        </Fragment>
      ))}
    </div>
  );
}
