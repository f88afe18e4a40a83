/*
 * Shows the line under a form that leads to another account screen, looking up its texts, target
 * and test id by mode in one fixed table.
 */
import { useT } from "#core/base/locale/translate.ts";
import type { MainKey } from "#locales/catalogs.ts";
import { AuthLink } from "./AuthLink.tsx";

interface Switch {
  text: MainKey;
  label: MainKey;
  href: string;
  testId: string;
}

/**
 * The reset mode has no entry, and AuthCard shows no such row for it. Login and forgot share texts
 * and target but keep separate test ids, so the two links can be told apart.
 */
const SWITCHES: Record<"login" | "register" | "forgot", Switch> = {
  login: { text: "login.noAccount", label: "login.register", href: "/register", testId: "login-to-register" },
  register: { text: "register.hasAccount", label: "login.signIn", href: "/login", testId: "register-to-login" },
  forgot: { text: "login.noAccount", label: "login.register", href: "/register", testId: "forgot-to-register" },
};

/** The way from one account screen to the other. */
export function AuthSwitchRow({ mode }: { mode: keyof typeof SWITCHES }) {
  const t = useT();
  const { text, label, href, testId } = SWITCHES[mode];
  return (
    <p data-testid={`${mode}-switch`} className="auth-switch">
      <span>{t(text)}</span>
      <AuthLink href={href} testId={testId}>
        {t(label)}
      </AuthLink>
    </p>
  );
}
