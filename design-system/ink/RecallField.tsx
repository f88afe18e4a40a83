/*
 * Lists the kinds of covered things as checkboxes in a settings field, with a hint below; the
 * parent keeps what is checked.
 */
import { CheckboxLabel } from "../controls/CheckboxLabel.tsx";
import { SettingsField } from "../settings/SettingsField.tsx";

export interface RecallFieldProps<Kind extends string> {
  label: string;
  /**
   * Each `kind` may occur once, as it is the key of its row.
   */
  rows: readonly { kind: Kind; label: string; checked: boolean }[];
  hint: string;
  /**
   * Gets the kind but not the new state, so the owner has to flip `checked` itself.
   */
  onToggle: (kind: Kind) => void;
}

/** What is covered on the page when its reader tests themselves. */
export function RecallField<Kind extends string>({ label, rows, hint, onToggle }: RecallFieldProps<Kind>) {
  return (
    <div data-testid="recall-field" className="u-contents">
      <SettingsField label={label} stack="tight">
        {rows.map(({ kind, label, checked }) => (
          <CheckboxLabel key={kind} testId={`recall-kind-${kind}`} checked={checked} onChange={() => onToggle(kind)}>
            {label}
          </CheckboxLabel>
        ))}
        <p className="u-hint">{hint}</p>
      </SettingsField>
    </div>
  );
}
