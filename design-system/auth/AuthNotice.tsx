import { useInAppLink } from "../interaction/useInAppLink.ts";

export interface AuthNoticeProps {
  message: string;
  href: string;
  label: string;
  testId?: string;
}

export function AuthNotice({ message, href, label, testId }: AuthNoticeProps) {
  return (
    <div data-testid="auth-notice" className="auth-notice">
      <p className="auth-notice-text">{message}</p>
      <a data-testid={testId} className="auth-link auth-link--notice corvane-ia" {...useInAppLink(href)}>
        {label}
      </a>
    </div>
  );
}
