import type { ReactNode } from "react";

export interface AuthShellProps {
  page?: string;
  children?: ReactNode;
}

/** The stage of the account screens: a sheet of paper, with light on it unless it fills the page. */
export function AuthShell({ page, children }: AuthShellProps) {
  return (
    <main data-testid="auth-shell" className="auth-stage" data-page={page}>
      {!page && <div className="auth-glow" aria-hidden="true" />}
      <div className={page ? "auth-paper auth-paper--page" : "auth-paper"}>
        <div className="sc-host">{children}</div>
      </div>
    </main>
  );
}
