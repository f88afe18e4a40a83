/*
 * Collects a username, an email address and a password typed twice, and submits them through
 * useRegisterForm, which holds the values, the error and the loading state. It takes no props and
 * has no success callback: when a verification becomes pending, AuthCard replaces this form with
 * the code step.
 */
import { useT } from "#core/base/locale/translate.ts";
import { AuthDivider } from "#design/auth/AuthDivider.tsx";
import { AuthErrorBox } from "#design/auth/AuthErrorBox.tsx";
import { AuthSubmitButton } from "#design/auth/AuthSubmitButton.tsx";
import { AuthTextField } from "#design/auth/AuthTextField.tsx";
import { AuthForm } from "./AuthForm.tsx";
import { useRegisterForm } from "./useAuthForms.ts";

export function RegisterForm() {
  const t = useT();
  // Both password fields write to separate values of this hook, and the markup does not compare
  // them. Whatever the hook reports as an error appears in the single box above the submit button.
  const form = useRegisterForm();
  // The username carries limits of 3 to 100 characters, so "ab" is too short and "abc" fits. The
  // ids "email" and "password" occur in other account forms too, which works because AuthCard
  // mounts one form at a time.
  return (
    <AuthForm testId="register-form" onSubmit={form.submit}>
      <AuthTextField
        id="username"
        testId="register-username"
        label={t("register.username")}
        placeholder={t("register.usernamePlaceholder")}
        autoComplete="username"
        minLength={3}
        maxLength={100}
        value={form.username}
        onChange={form.setUsername}
      />
      <AuthTextField
        id="email"
        testId="register-email"
        type="email"
        label={t("register.email")}
        placeholder={t("register.emailPlaceholder")}
        autoComplete="email"
        value={form.email}
        onChange={form.setEmail}
      />
      <AuthDivider testId="auth-divider" />
      <AuthTextField
        id="password"
        testId="register-password"
        type="password"
        label={t("login.password")}
        placeholder={t("login.passwordPlaceholder")}
        autoComplete="new-password"
        value={form.password}
        onChange={form.setPassword}
      />
      <AuthTextField
        id="confirm-password"
        testId="register-confirm-password"
        type="password"
        label={t("register.confirmPassword")}
        placeholder={t("login.passwordPlaceholder")}
        autoComplete="new-password"
        value={form.confirmPassword}
        onChange={form.setConfirmPassword}
      />
      {form.error && <AuthErrorBox testId="register-error" message={form.error} />}
      <AuthSubmitButton
        testId="register-submit"
        label={t("register.create")}
        loadingLabel={t("register.creating")}
        loading={form.loading}
      />
    </AuthForm>
  );
}
