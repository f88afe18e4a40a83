import { usePaper } from "./PaperContext.ts";

export interface AuthTextFieldProps {
  id: string;
  testId?: string;
  label: string;
  value: string;
  onChange: (value: string) => void;
  placeholder?: string;
  type?: string;
  autoComplete?: string;
  minLength?: number;
  maxLength?: number;
  invalid?: boolean;
  variant?: string;
}

export function AuthTextField({
  id,
  testId,
  label,
  value,
  onChange,
  placeholder,
  type = "text",
  autoComplete,
  minLength,
  maxLength,
  invalid = false,
  variant,
}: AuthTextFieldProps) {
  return (
    <div
      data-testid="auth-text-field"
      data-instance={testId && `${testId}-field`}
      className="auth-field"
      data-paper={usePaper()}
    >
      <span id={`${id}-label`} className="auth-field-label">
        {label}
      </span>
      <input
        id={id}
        aria-labelledby={`${id}-label`}
        aria-invalid={invalid || undefined}
        data-testid={testId}
        type={type}
        value={value}
        placeholder={placeholder}
        autoComplete={autoComplete}
        minLength={minLength}
        maxLength={maxLength}
        required
        data-invalid={invalid ? "true" : "false"}
        data-variant={variant}
        className="auth-underline-input"
        onChange={(event) => onChange(event.target.value)}
      />
    </div>
  );
}
