import { mergeClassNames } from "../foundations/markup.ts";

export interface AuthBrandProps {
  wide?: boolean;
  blurb?: string;
  testId?: string;
}

export function AuthBrand({ wide, blurb, testId }: AuthBrandProps) {
  return (
    <div
      data-testid="auth-brand"
      data-instance={testId}
      className={mergeClassNames("auth-brand-header", { "auth-brand-header--wide": wide })}
    >
      <span className="auth-logo" aria-hidden="true" />
      <h1 className="auth-wordmark">Corvane</h1>
      {blurb && <span className="auth-blurb">{blurb}</span>}
    </div>
  );
}
