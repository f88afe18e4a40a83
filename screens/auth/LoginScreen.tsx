/*
 * Wires the login card to navigation, provider sign-in and the guest dialog. The card's guest
 * button only opens the dialog; the guest start itself runs from there.
 */
import { useState } from "react";
import { useNavigate } from "react-router";
import { useT } from "#core/base/locale/translate.ts";
import { useOAuthNotice } from "#core/session/oauth/oauthNotice.ts";
import { startOAuth } from "#core/session/oauth/startOAuth.ts";
import { AuthCard } from "./AuthCard.tsx";
import { AuthLayout } from "./AuthLayout.tsx";
import { GuestDialog } from "./GuestDialog.tsx";
import { useAuthBlurb } from "./useAuthBlurb.ts";
import { useGuestStart } from "./useAuthForms.ts";

export function LoginScreen() {
  const t = useT();
  const navigate = useNavigate();
  const [asksGuest, setAsksGuest] = useState(false);
  // start is taken out because the dialog expects it as onStart; the rest is spread into
  // GuestDialog. Starting does not touch asksGuest, so the dialog stays open and can show the
  // loading state and an error.
  const { start, ...guestStart } = useGuestStart();
  return (
    <AuthLayout brand={{ blurb: useAuthBlurb("login.blurb") }}>
      <AuthCard
        mode="login"
        onForgot={() => navigate("/forgot-password")}
        onProvider={(provider) => void startOAuth(provider)}
        notice={useOAuthNotice()}
        guest={{ label: t("guest.continueAsGuest"), onGuest: () => setAsksGuest(true) }}
      />
      <GuestDialog {...guestStart} open={asksGuest} onClose={() => setAsksGuest(false)} onStart={() => void start()} />
    </AuthLayout>
  );
}
