/*
 * Draws a row of buttons, one per option. The choice is held by the caller: a press only reports
 * the id, and the row changes once the new `value` comes back.
 */
import { normalizePaper } from "../foundations/PaperContext.ts";

export interface ChoiceChipsProps<Id extends string> {
  /** `lang` is the language of a label that isn't in the one around it. */
  options: readonly { id: Id; label: string; lang?: string }[];
  /**
   * Null, or an id that is not among the options, leaves each chip unpressed.
   */
  value: Id | null;
  /**
   * Called for the pressed chip too, so choosing the current id again is reported.
   */
  onChange: (id: Id) => void;
  testIdPrefix?: string;
  testId?: string;
  paper?: string;
}

export function ChoiceChips<Id extends string>({
  options,
  value,
  onChange,
  testIdPrefix,
  testId,
  paper,
}: ChoiceChipsProps<Id>) {
  return (
    <div data-testid="choice-chips" data-instance={testId} className="choice-chips" data-paper={normalizePaper(paper)}>
      {options.map(({ id, label, lang }) => (
        <button
          key={id}
          type="button"
          data-testid={testIdPrefix && `${testIdPrefix}-${id}`}
          className="choice-chip corvane-ia"
          data-active={id === value ? "true" : undefined}
          aria-pressed={id === value}
          lang={lang}
          onClick={() => onChange(id)}
        >
          {label}
        </button>
      ))}
    </div>
  );
}
