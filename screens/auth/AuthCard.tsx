/*
 * Renders the form that an account screen asks for by its mode, and puts the email code step in
 * its place while a verification is pending on login or register. AuthCard settles which screen is
 * showing, reports it to analytics and focuses its first input; AuthCardBody then picks the form
 * and the rows around it. What leaves the card, such as a provider sign-in or a guest start, goes
 * out through callbacks from the screen.
 */
import { useEffect, useRef } from "react";
import { analytics } from "#core/base/analytics/analytics.ts";
import { AuthView, OauthStart } from "#core/base/analytics/analyticsEvents.ts";
import { useT } from "#core/base/locale/translate.ts";
import { AuthDivider } from "#design/auth/AuthDivider.tsx";
import { AuthProviders } from "#design/auth/AuthProviders.tsx";
import { AuthSwitchRow } from "./AuthSwitchRow.tsx";
import { ForgotPasswordForm, type ForgotPasswordProps } from "./ForgotPasswordForm.tsx";
import { LoginForm } from "./LoginForm.tsx";
import { RegisterForm } from "./RegisterForm.tsx";
import { ResetPasswordForm } from "./ResetPasswordForm.tsx";
import { useHasPendingVerification } from "./usePendingVerificationStore.ts";
import { VerifyEmailStep } from "./VerifyEmailStep.tsx";

type ProviderStart = (provider: string) => void;

/**
 * Told apart by mode, so that each case in AuthCardBody can read just the props that belong to it.
 */
export type AuthCardProps =
  | {
      mode: "login";
      onForgot: () => void;
      onProvider: ProviderStart;
      /** Why a sign-in with a provider came back without success. */
      notice: string | null;
      guest: { label: string; onGuest: () => void };
    }
  | { mode: "register"; onProvider: ProviderStart }
  | ({ mode: "forgot" } & ForgotPasswordProps)
  | { mode: "reset"; userId: string; secret: string };

export function AuthCard(props: AuthCardProps) {
  const { mode } = props;
  // The hook stands left of && so that it runs on each render. Behind the mode test it would be
  // skipped for forgot and reset, and React needs the same hooks in the same order every time.
  const awaitsCode = useHasPendingVerification() && (mode === "login" || mode === "register");
  const screen = awaitsCode ? "otp" : mode;
  const card = useRef<HTMLDivElement>(null);

  // Effects run once the new form is in the DOM, so the query finds its first input. Going from
  // "login" to "otp" tracks another view and moves the focus; a change inside one screen, such as
  // forgot showing its sent notice, does neither.
  useEffect(() => {
    analytics.track(AuthView, { screen });
    card.current?.querySelector("input")?.focus({ preventScroll: true });
  }, [screen]);

  return (
    <div ref={card} data-testid="auth-card">
      {awaitsCode ? <VerifyEmailStep /> : <AuthCardBody {...props} />}
    </div>
  );
}

function AuthCardBody(props: AuthCardProps) {
  // A new mode needs its own case, or nothing is returned for it.
  switch (props.mode) {
    case "login":
      return (
        <>
          <ProviderRow from="login" onProvider={props.onProvider} />
          <LoginForm onForgot={props.onForgot} notice={props.notice} />
          <AuthSwitchRow mode="login" />
          <GuestRow {...props.guest} />
        </>
      );
    case "register":
      return (
        <>
          <ProviderRow from="register" onProvider={props.onProvider} />
          <RegisterForm />
          <AuthSwitchRow mode="register" />
        </>
      );
    case "forgot":
      return (
        <>
          <ForgotPasswordForm {...props} />
          <AuthSwitchRow mode="forgot" />
        </>
      );
    case "reset":
      return <ResetPasswordForm userId={props.userId} secret={props.secret} />;
  }
}

function ProviderRow({ from, onProvider }: { from: "login" | "register"; onProvider: ProviderStart }) {
  const label = useT()("login.continueWithGoogle");
  const start = () => {
    // Tracked before the hand-over, because onProvider may take the browser away from the page.
    analytics.track(OauthStart, { provider: "google", from });
    onProvider("google");
  };
  return (
    <>
      <AuthProviders providers={[{ id: "google", label, onClick: start }]} />
      <AuthDivider />
    </>
  );
}

function GuestRow({ label, onGuest }: { label: string; onGuest: () => void }) {
  return (
    <div className="auth-guest-row">
      <button type="button" data-testid="login-guest" className="auth-link corvane-ia" onClick={onGuest}>
        {label}
      </button>
    </div>
  );
}
