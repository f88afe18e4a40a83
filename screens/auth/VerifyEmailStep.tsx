import { useT } from "#core/base/locale/translate.ts";
import { AuthErrorBox } from "#design/auth/AuthErrorBox.tsx";
import { AuthSubmitButton } from "#design/auth/AuthSubmitButton.tsx";
import { AuthTextField } from "#design/auth/AuthTextField.tsx";
import { AuthForm } from "./AuthForm.tsx";
import { useVerifyEmailForm } from "./useAuthForms.ts";

const CODE_LENGTH = 6;

/** A code is copied from a mail, with whatever stands around it. */
const withoutBlanks = (text: string) => text.replace(/\s/g, "");

/** Takes the form's place while an account waits for the code that was sent to its address. */
export function VerifyEmailStep() {
  const t = useT();
  const form = useVerifyEmailForm();
  return (
    <>
      <AuthForm testId="verify-email-form" onSubmit={form.submit}>
        <VerifyLede email={form.email} resent={form.resent} />
        <AuthTextField
          id="verify-code"
          testId="verify-code"
          variant="code"
          label={t("verify.code")}
          placeholder={t("verify.codePlaceholder")}
          autoComplete="one-time-code"
          value={form.code}
          onChange={(typed) => form.setCode(withoutBlanks(typed).slice(0, CODE_LENGTH))}
        />
        {form.error && <AuthErrorBox testId="verify-error" message={form.error} />}
        <AuthSubmitButton
          testId="verify-submit"
          label={t("verify.submit")}
          loadingLabel={t("verify.submitting")}
          loading={form.loading}
        />
        <button
          type="button"
          data-testid="verify-resend"
          className="auth-link auth-text-button corvane-ia"
          onClick={() => void form.resend()}
        >
          {t("verify.resend")}
        </button>
      </AuthForm>
      <p data-testid="verify-switch" className="auth-switch">
        <span>{t("verify.wrongEmail")}</span>
        <button type="button" data-testid="verify-start-over" className="auth-link corvane-ia" onClick={form.startOver}>
          {t("verify.startOver")}
        </button>
      </p>
    </>
  );
}

function VerifyLede({ email, resent }: { email: string; resent: { wait: number } | null }) {
  const t = useT();
  const seconds = resent?.wait ?? 0;
  const key = resent === null ? "verify.sentTo" : seconds > 0 ? "verify.resendWait" : "verify.resentTo";
  // The address is an element of its own: it keeps its place in every language, and its letters stay together.
  const [before, after] = t(key, { seconds }).split("{email}");
  return (
    <p data-testid="verify-lede" className="auth-lede" role="status">
      {before}
      <span className="auth-lede-address">{email}</span>
      {after}
    </p>
  );
}
