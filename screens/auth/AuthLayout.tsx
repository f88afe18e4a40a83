/*
 * Lays out the page that the account screens share: a shell with a header and the screen's
 * content, then a footer and a language switcher. AuthLayout takes its header from the props,
 * while the footer and the switcher read what they need from the locale hooks and so take no
 * props.
 */
import type { ReactNode } from "react";
import { useSetLocale, useT, useUiLocale } from "#core/base/locale/translate.ts";
import { UI_LOCALES } from "#core/base/locale/uiLocales.ts";
import { AuthBrand } from "#design/auth/AuthBrand.tsx";
import { AuthShell } from "#design/auth/AuthShell.tsx";
import { LocaleSwitcher } from "#design/controls/LocaleSwitcher.tsx";
import "./auth.css";

interface AuthLayoutProps {
  /**
   * Wins over brand when both are given. With neither, the shell holds the children alone, as on
   * the reset screen, whose form brings its own AuthBrand.
   */
  heading?: string;
  /**
   * Shown only together with a heading.
   */
  subheading?: string;
  brand?: { wide?: boolean; blurb: string };
  children: ReactNode;
}

/** The page around every account screen. */
export function AuthLayout({ heading, subheading, brand, children }: AuthLayoutProps) {
  return (
    <div className="auth-page">
      <AuthShell>
        {heading ? (
          <header className="auth-heading">
            <h1 className="auth-heading-title">{heading}</h1>
            {subheading && <p className="auth-blurb">{subheading}</p>}
          </header>
        ) : (
          brand && <AuthBrand testId="auth-brand-header" wide={brand.wide} blurb={brand.blurb} />
        )}
        {children}
      </AuthShell>
      <AuthFooter />
      <AuthLocaleSwitcher />
    </div>
  );
}

export function AuthFooter() {
  const t = useT();
  // The same translated string is the link's text and its mailto target, so each catalog has to
  // hold a bare address here.
  const address = t("footer.email");
  return (
    <footer data-testid="auth-page-footer" className="auth-footer">
      <span>{t("footer.copyright")}</span>
      <a className="auth-footer-mail corvane-ia" href={`mailto:${address}`}>
        {address}
      </a>
    </footer>
  );
}

export function AuthLocaleSwitcher() {
  const setLocale = useSetLocale();
  return (
    <div className="auth-locale">
      <LocaleSwitcher options={UI_LOCALES} current={useUiLocale()} onChange={(id) => void setLocale(id)} />
    </div>
  );
}
