/*
 * Holds the sent flag above both the layout and the card, because it changes two places at once:
 * the subheading disappears and the form gives way to its notice.
 */
import { useState } from "react";
import { useT } from "#core/base/locale/translate.ts";
import { platform } from "#core/base/registry/platform.ts";
import { AuthCard } from "./AuthCard.tsx";
import { AuthLayout } from "./AuthLayout.tsx";

export function ForgotPasswordScreen() {
  const t = useT();
  const [sent, setSent] = useState(false);
  return (
    <AuthLayout heading={t("forgotPassword.title")} subheading={sent ? undefined : t("forgotPassword.subtitle")}>
      <AuthCard
        mode="forgot"
        resetRedirectUrl={() => `${platform.origin}/reset-password`}
        sent={sent}
        onSent={() => setSent(true)}
      />
    </AuthLayout>
  );
}
