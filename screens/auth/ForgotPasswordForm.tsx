/*
 * Asks for the address that a password recovery mail should go to, and shows a notice instead once
 * the mail was sent. The field, error and loading state come from useForgotPasswordForm, while the
 * sent flag belongs to the parent, which is told through onSent and passes the flag back in.
 */
import { useT } from "#core/base/locale/translate.ts";
import { AuthErrorBox } from "#design/auth/AuthErrorBox.tsx";
import { AuthNotice } from "#design/auth/AuthNotice.tsx";
import { AuthSubmitButton } from "#design/auth/AuthSubmitButton.tsx";
import { AuthTextField } from "#design/auth/AuthTextField.tsx";
import { AuthForm } from "./AuthForm.tsx";
import { AuthLink } from "./AuthLink.tsx";
import { EXAMPLE_ADDRESS } from "./exampleAddress.ts";
import { useForgotPasswordForm } from "./useAuthForms.ts";

export interface ForgotPasswordProps {
  /**
   * A function, not a string: it is handed to the hook as it is, and no address is built while
   * rendering.
   */
  resetRedirectUrl: () => string;
  /** The mail with the link was sent. */
  sent: boolean;
  onSent: () => void;
}

export function ForgotPasswordForm({ resetRedirectUrl, sent, onSent }: ForgotPasswordProps) {
  const t = useT();
  // Has to stay above the early return below, since React would otherwise see fewer hooks once
  // sent turns true.
  const form = useForgotPasswordForm(resetRedirectUrl, onSent);
  if (sent) {
    // The wrapper keeps the form's test id, so the same id finds this step before and after
    // sending.
    return (
      <div data-testid="forgot-password-form">
        <AuthNotice message={t("forgotPassword.sent")} href="/login" label={t("common.back")} />
      </div>
    );
  }
  return (
    <AuthForm testId="forgot-password-form" onSubmit={form.submit}>
      <AuthTextField
        id="email"
        testId="forgot-email"
        type="email"
        label={t("register.email")}
        placeholder={EXAMPLE_ADDRESS}
        autoComplete="email"
        value={form.email}
        onChange={form.setEmail}
      />
      {form.error && <AuthErrorBox testId="forgot-error" message={form.error} />}
      <AuthSubmitButton
        testId="forgot-submit"
        label={t("forgotPassword.submit")}
        loadingLabel={t("forgotPassword.submit")}
        loading={form.loading}
      />
      <AuthLink href="/login" testId="forgot-to-login" className="auth-link auth-text-button">
        {t("common.back")}
      </AuthLink>
    </AuthForm>
  );
}
