import { useState } from "react";
import { iconCssUrl } from "./icons.ts";
import { cssVars } from "./markup.ts";
import { usePaper } from "./PaperContext.ts";

export interface AuthPasswordFieldProps {
  id: string;
  testId?: string;
  label: string;
  value: string;
  onChange: (value: string) => void;
  placeholder?: string;
  autoComplete?: string;
  invalid?: boolean;
}

const MIN_PASSWORD_LENGTH = 6;

export function AuthPasswordField({
  id,
  testId,
  label,
  value,
  onChange,
  placeholder,
  autoComplete,
  invalid = false,
}: AuthPasswordFieldProps) {
  const [revealed, setRevealed] = useState(false);
  return (
    <div
      data-testid="auth-password-field"
      data-instance={testId && `${testId}-field`}
      className="auth-field"
      data-paper={usePaper()}
    >
      <span id={`${id}-label`} className="auth-field-label">
        {label}
      </span>
      <div className="auth-field-control">
        <input
          id={id}
          aria-labelledby={`${id}-label`}
          aria-invalid={invalid || undefined}
          data-testid={testId}
          type={revealed ? "text" : "password"}
          value={value}
          placeholder={placeholder}
          autoComplete={autoComplete}
          minLength={MIN_PASSWORD_LENGTH}
          required
          data-invalid={invalid ? "true" : "false"}
          className="auth-underline-input auth-password-input"
          onChange={(event) => onChange(event.target.value)}
        />
        {/* Named by the field and told apart by its pressed state: a text of its own would need a translation. */}
        <button
          type="button"
          className="auth-reveal-btn corvane-ia"
          aria-labelledby={`${id}-label`}
          aria-pressed={revealed}
          onClick={() => setRevealed(!revealed)}
        >
          <span
            className="auth-icon"
            aria-hidden="true"
            style={cssVars({ "--icon": iconCssUrl(revealed ? "eye-off" : "eye") })}
          />
        </button>
      </div>
    </div>
  );
}
