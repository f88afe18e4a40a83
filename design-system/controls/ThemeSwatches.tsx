/*
 * Offers themes as a row of buttons without visible text, of which the one whose id equals value
 * is marked as pressed. The owner keeps the choice and gets a new id through onChange. The label
 * serves as tooltip and accessible name, since the button has no content to take a name from.
 */
import { flagAttr } from "../foundations/markup.ts";
import { type Paper, usePaper } from "../foundations/PaperContext.ts";

export interface ThemeSwatchesProps<Id extends string> {
  /**
   * The paper goes into the button's data-key and is separate from the id: the gallery pairs the
   * id "dark" with the paper "night".
   */
  options: readonly { id: Id; label: string; paper: Paper }[];
  value: Id;
  onChange: (id: Id) => void;
  size?: "regular" | "compact";
  testIdPrefix?: string;
  testId?: string;
}

export function ThemeSwatches<Id extends string>({
  options,
  value,
  onChange,
  size = "regular",
  testIdPrefix,
  testId,
}: ThemeSwatchesProps<Id>) {
  return (
    <div
      data-testid="theme-swatches"
      data-instance={testId}
      className="theme-swatches"
      data-paper={usePaper()}
      data-compact={flagAttr(size === "compact")}
    >
      {options.map(({ id, label, paper }) => (
        <button
          key={id}
          type="button"
          data-testid={testIdPrefix && `${testIdPrefix}-${id}`}
          className="corvane-tap theme-swatch corvane-ia"
          data-key={paper}
          data-selected={flagAttr(id === value)}
          aria-pressed={id === value}
          title={label}
          aria-label={label}
          onClick={() => onChange(id)}
        />
      ))}
    </div>
  );
}
