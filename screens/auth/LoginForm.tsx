/*
 * Takes an email address and a password and submits them through useLoginForm, which holds the
 * values, the error and the loading state. A notice from outside shares the error box with the
 * form's own error.
 */
import { useT } from "#core/base/locale/translate.ts";
import { AuthErrorBox } from "#design/auth/AuthErrorBox.tsx";
import { AuthSubmitButton } from "#design/auth/AuthSubmitButton.tsx";
import { AuthTextField } from "#design/auth/AuthTextField.tsx";
import { AuthForm } from "./AuthForm.tsx";
import { EXAMPLE_ADDRESS } from "./exampleAddress.ts";
import { useLoginForm } from "./useAuthForms.ts";

export function LoginForm({ onForgot, notice }: { onForgot: () => void; notice: string | null }) {
  const t = useT();
  const form = useLoginForm();
  // The form's own error comes first, and the notice shows only while that error is null or
  // undefined. With a provider notice on display, a failed password login replaces its text, and
  // the notice returns if the error is cleared to null.
  const message = form.error ?? notice;
  // The forgot button sits inside the form, so it needs type="button": a plain button would
  // submit, and the browser's field checks could hold back someone who has no password to enter.
  return (
    <AuthForm testId="login-form" onSubmit={form.submit}>
      <AuthTextField
        id="identity"
        testId="login-email"
        type="email"
        label={t("login.identity")}
        placeholder={EXAMPLE_ADDRESS}
        autoComplete="email"
        value={form.identity}
        onChange={form.setIdentity}
      />
      <AuthTextField
        id="password"
        testId="login-password"
        type="password"
        label={t("login.password")}
        placeholder={t("login.passwordPlaceholder")}
        autoComplete="current-password"
        value={form.password}
        onChange={form.setPassword}
      />
      {message && <AuthErrorBox testId="login-error" message={message} />}
      <AuthSubmitButton
        testId="login-submit"
        label={t("login.signIn")}
        loadingLabel={t("login.signingIn")}
        loading={form.loading}
      />
      <button
        type="button"
        data-testid="login-to-forgot"
        className="auth-link auth-text-button corvane-ia"
        onClick={onForgot}
      >
        {t("login.forgotPassword")}
      </button>
    </AuthForm>
  );
}
