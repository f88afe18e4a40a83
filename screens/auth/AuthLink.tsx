/*
 * Renders an anchor whose in-app behaviour comes from useInAppLink, which receives the target and
 * the optional onFollow callback.
 */
import type { ReactNode } from "react";
import { useInAppLink } from "#design/interaction/useInAppLink.ts";

interface AuthLinkProps {
  href: string;
  testId?: string;
  /**
   * Replaces the default "auth-link" instead of adding to it, so callers that want both pass
   * "auth-link auth-text-button".
   */
  className?: string;
  onFollow?: () => void;
  children: ReactNode;
}

export function AuthLink({ href, testId, className = "auth-link", onFollow, children }: AuthLinkProps) {
  return (
    <a data-testid={testId} className={`${className} corvane-ia`} {...useInAppLink(href, onFollow)}>
      {children}
    </a>
  );
}
