import { useState } from "react";
import { iconCssUrl } from "../foundations/icons.ts";
import { cssVars } from "../foundations/markup.ts";
import { AuthFieldBox, type AuthFieldProps, AuthInput } from "./AuthField.tsx";

const MIN_PASSWORD_LENGTH = 6;

export function AuthPasswordField({ label, ...input }: AuthFieldProps) {
  const [revealed, setRevealed] = useState(false);
  return (
    <AuthFieldBox kind="password" id={input.id} testId={input.testId} label={label}>
      <div className="auth-field-control">
        <AuthInput
          {...input}
          type={revealed ? "text" : "password"}
          minLength={MIN_PASSWORD_LENGTH}
          className="auth-password-input"
        />
        {/* Named by the field and told apart by its pressed state: a text of its own would need a translation. */}
        <button
          type="button"
          className="auth-reveal-btn corvane-ia"
          aria-labelledby={`${input.id}-label`}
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
    </AuthFieldBox>
  );
}
