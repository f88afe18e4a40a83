/*
 * Sets a new password for the account named by a recovery link, then shows a notice that leads to
 * login. ResetPasswordForm keeps the brand header in place and remembers whether the reset is
 * done; ResetPasswordFields holds the inputs and reports success upwards.
 */
import { useState } from "react";
import { useT } from "#core/base/locale/translate.ts";
import { AuthBrand } from "#design/auth/AuthBrand.tsx";
import { AuthErrorBox } from "#design/auth/AuthErrorBox.tsx";
import { AuthNotice } from "#design/auth/AuthNotice.tsx";
import { AuthPasswordField } from "#design/auth/AuthPasswordField.tsx";
import { AuthSubmitButton } from "#design/auth/AuthSubmitButton.tsx";
import { AuthForm } from "./AuthForm.tsx";
import { AuthLink } from "./AuthLink.tsx";
import { useResetPasswordForm } from "./useAuthForms.ts";

/**
 * Both values come from the query of the recovery link and are passed on to the hook unchanged.
 */
interface ResetPasswordProps {
  userId: string;
  secret: string;
}

export function ResetPasswordForm(link: ResetPasswordProps) {
  const t = useT();
  // Kept here and not in the fields, because the fields are unmounted as soon as it turns true.
  // Nothing sets it back, so the notice stays until the component itself is unmounted.
  const [done, setDone] = useState(false);
  return (
    <div data-testid="reset-password-form">
      <AuthBrand blurb={t("resetPassword.title")} />
      {done ? (
        <AuthNotice message={t("resetPassword.success")} href="/login" label={t("login.signIn")} />
      ) : (
        <ResetPasswordFields {...link} onSuccess={() => setDone(true)} />
      )}
    </div>
  );
}

function ResetPasswordFields({ userId, secret, onSuccess }: ResetPasswordProps & { onSuccess: () => void }) {
  const t = useT();
  // Called in this inner component, so the hook's state, typed passwords included, lives only as
  // long as the fields are shown. onSuccess is what makes the parent swap them for the notice.
  const form = useResetPasswordForm(userId, secret, onSuccess);
  return (
    <AuthForm testId="reset-password-fields" onSubmit={form.submit}>
      <AuthPasswordField
        id="password"
        testId="reset-password"
        label={t("resetPassword.newPassword")}
        placeholder={t("login.passwordPlaceholder")}
        autoComplete="new-password"
        value={form.password}
        onChange={form.setPassword}
      />
      <AuthPasswordField
        id="confirm-password"
        testId="reset-confirm-password"
        label={t("register.confirmPassword")}
        placeholder={t("login.passwordPlaceholder")}
        autoComplete="new-password"
        value={form.confirmPassword}
        onChange={form.setConfirmPassword}
      />
      {form.error && <AuthErrorBox message={form.error} />}
      <AuthSubmitButton
        testId="reset-submit"
        label={t("resetPassword.submit")}
        loadingLabel={t("resetPassword.submit")}
        loading={form.loading}
      />
      <AuthLink href="/login" testId="reset-to-login" className="auth-link auth-text-button">
        {t("common.back")}
      </AuthLink>
    </AuthForm>
  );
}
