import { type ReactNode, useId } from "react";
import { usePaper } from "../foundations/PaperContext.ts";
import { SettingsField } from "../settings/SettingsField.tsx";

export interface MetadataField {
  /** The row's name, which is also its key. */
  label: string;
  testId: string;
  value: string;
  /** Makes the row a select. */
  options?: readonly { value: string; label: string }[];
  isSelect?: boolean;
  placeholder?: string;
  onChange: (value: string) => void;
  /** Called when the control is left. */
  onCommit?: () => void;
  hint?: string;
  invalid?: boolean;
  saved?: boolean;
  dataSource?: string;
  dataValid?: string;
}

export interface BookMetadataEditorProps {
  fields: readonly MetadataField[];
  savedLabel?: string;
  children?: ReactNode;
}

export function BookMetadataEditor({ fields, savedLabel, children }: BookMetadataEditorProps) {
  return (
    <div data-testid="book-metadata-editor" className="corvane-bme" data-paper={usePaper()}>
      {fields.map((field) => (
        <BookMetadataField key={field.label} field={field} savedLabel={savedLabel} />
      ))}
      {children}
    </div>
  );
}

export function BookMetadataField({ field, savedLabel }: { field: MetadataField; savedLabel?: string }) {
  const hintId = useId();
  const invalid = field.invalid === true;
  return (
    <SettingsField layout="grid" label={field.label}>
      <div className="corvane-bme-field" data-invalid={invalid}>
        <BookMetadataInput field={field} describedBy={field.hint ? hintId : undefined} />
        {field.isSelect && (
          <span className="corvane-bme-caret" aria-hidden="true">
            ▾
          </span>
        )}
        {field.saved && (
          <span className="corvane-bme-saved" role="status">
            {savedLabel}
          </span>
        )}
      </div>
      {field.hint && (
        <p id={hintId} className="corvane-bme-hint" data-invalid={invalid}>
          {field.hint}
        </p>
      )}
    </SettingsField>
  );
}

export function BookMetadataInput({ field, describedBy }: { field: MetadataField; describedBy?: string }) {
  const control = {
    "data-testid": field.testId,
    "data-instance": field.testId,
    "data-source": field.dataSource,
    "data-valid": field.dataValid,
    className: "corvane-bme-input",
    "aria-label": field.label,
    "aria-invalid": field.invalid || undefined,
    "aria-describedby": describedBy,
    value: field.value,
    onChange: (event: { target: { value: string } }) => field.onChange(event.target.value),
    onBlur: field.onCommit,
  };
  if (field.options === undefined) return <input type="text" placeholder={field.placeholder} {...control} />;
  return (
    <select {...control}>
      {field.options.map(({ value, label }) => (
        <option key={value} value={value}>
          {label}
        </option>
      ))}
    </select>
  );
}
