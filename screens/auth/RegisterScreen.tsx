/*
 * Wires the register card to provider sign-in, under a wide brand header; the form needs nothing
 * from this screen.
 */
import { startOAuth } from "#core/session/oauth/startOAuth.ts";
import { AuthCard } from "./AuthCard.tsx";
import { AuthLayout } from "./AuthLayout.tsx";
import { useAuthBlurb } from "./useAuthBlurb.ts";

export function RegisterScreen() {
  return (
    <AuthLayout brand={{ wide: true, blurb: useAuthBlurb("register.blurb") }}>
      <AuthCard mode="register" onProvider={(provider) => void startOAuth(provider)} />
    </AuthLayout>
  );
}
