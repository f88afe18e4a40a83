import { Fragment } from "react";
import type { VocabularyEntry } from "#core/data/backend/records/vocabulary.ts";
import { verbTableLayout } from "#core/study/lookup/verbTableLayout.ts";
import { readVerbTable } from "#core/study/words/readVerbTable.ts";
import { splitVerbEnding } from "#core/study/words/splitVerbEnding.ts";
import { cssVars } from "#design/foundations/markup.ts";
import { Skeleton } from "#design/foundations/Skeleton.tsx";
import { DrillInput } from "./DrillInput.tsx";
import type { SpellDrillControl } from "./useSpellDrill.ts";
import { useVerbTable } from "./useVerbTable.ts";

interface VerbDrillTableProps {
  entry: VocabularyEntry;
  headword: string;
  drill: SpellDrillControl;
}

/** Stands for a form that doesn't exist: "es regnet" has no "ich". */
const NO_FORM = "—";

/** How a verb is conjugated; in the drill of the conjugation, its forms are to be typed. */
export function VerbDrillTable({ entry, headword, drill }: VerbDrillTableProps) {
  const { table, loading } = useVerbTable(entry);
  if (!table)
    return loading ? <Skeleton className="conjugation-loading" data-testid="vocab-verb-table-skeleton" /> : null;
  const { id, language } = entry;
  const { tenses, forms } = readVerbTable(table, language);
  const { rows: persons, footnote } = verbTableLayout(table, language);
  const cell = (tense: number, person: number) => (
    <VerbCell
      questionKey={`${id}-${tense}-${person}`}
      label={[persons[person], tenses[tense]].filter(Boolean).join(", ")}
      form={forms[tense]?.[person] || NO_FORM}
      infinitive={headword}
      language={language}
      drill={drill}
    />
  );
  return (
    <div data-testid="verb-drill-table" className="vocab-verb-table">
      <div
        data-testid="vocab-verb-table"
        className="vocab-verb-grid"
        style={cssVars({ "--tenses": persons.length === 0 ? 1 : tenses.length })}
      >
        {persons.length === 0 ? (
          tenses.map((tense, place) => (
            <Fragment key={tense}>
              <span className="conjugation-person">{tense}</span>
              {cell(place, 0)}
            </Fragment>
          ))
        ) : (
          <>
            <span />
            {tenses.map((tense) => (
              <span key={tense} className="conjugation-tense">
                {tense}
              </span>
            ))}
            {persons.map((person, row) => (
              <Fragment key={person}>
                <span className="conjugation-person">{person}</span>
                {tenses.map((tense, place) => (
                  <Fragment key={tense}>{cell(place, row)}</Fragment>
                ))}
              </Fragment>
            ))}
          </>
        )}
      </div>
      {footnote && (
        <p className="vocab-verb-perfekt">
          <span className="conjugation-person">{footnote.label}</span>{" "}
          <VerbCell
            questionKey={`${id}-perfekt`}
            label={footnote.label}
            form={footnote.value}
            infinitive={headword}
            language={language}
            drill={drill}
            inputClass="verb-input--perfekt"
          />
        </p>
      )}
    </div>
  );
}

interface VerbCellProps {
  questionKey: string;
  label: string;
  form: string;
  infinitive: string;
  language: string;
  drill: SpellDrillControl;
  inputClass?: string;
}

function VerbCell({ questionKey, label, form, infinitive, language, drill, inputClass }: VerbCellProps) {
  const { spelling, verbMode, answers } = drill;
  const isKnown = form === NO_FORM || answers.correct.has(questionKey);
  const isAsked = spelling.has("verb") && verbMode === "conjugation" && !isKnown;
  const { stem, ending } = splitVerbEnding(form, infinitive, language);
  return (
    <span className="conjugation-form">
      {answers.wrong.has(questionKey) && <span className="vocab-word-missed">*</span>}
      {isAsked ? (
        <DrillInput questionKey={questionKey} expected={form} label={label} drill={drill} className={inputClass} />
      ) : (
        <>
          {stem}
          <span className="verb-ending">{ending}</span>
        </>
      )}
    </span>
  );
}
