/*
 * Lays out a verb's conjugation for the back of a flashcard, with the table's footnote under it if
 * there is one.
 */
import type { VerbTable } from "#core/data/backend/records/vocabulary.ts";
import { conjugationRows, verbTableLayout } from "#core/study/lookup/verbTableLayout.ts";
import { cssVars } from "#design/foundations/markup.ts";
import { ConjugationGrid } from "#design/words/ConjugationTable.tsx";

export function FlashcardVerbTable({ table, language }: { table: VerbTable; language: string }) {
  const { tenses, rows } = conjugationRows(table, language);
  const { footnote } = verbTableLayout(table, language);
  // The column count falls back to 1 when there are no tenses. A colon ending the label is cut
  // before one is added, so "Perfekt:" doesn't get two.
  return (
    <div data-testid="flashcard-verb-table" lang={language} style={cssVars({ "--fc-tenses": tenses.length || 1 })}>
      <ConjugationGrid tenses={tenses} rows={rows} />
      {footnote && (
        <p className="corvane-fc-footnote">
          {footnote.label.replace(/:$/, "")}: {footnote.value}
        </p>
      )}
    </div>
  );
}
