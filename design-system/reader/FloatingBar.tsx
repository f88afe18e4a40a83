import type { ReactNode } from "react";
import { usePaper } from "../foundations/PaperContext.ts";

export interface FloatingBarProps {
  testId?: string;
  /** Whether the bar stands at the foot of the page, or right below the reader's header. */
  anchor?: "bottom" | "top";
  badge?: string | null;
  children?: ReactNode;
}

/** A pill over the page that says what is going on and how to end it. */
export function FloatingBar({ testId, anchor = "bottom", badge, children }: FloatingBarProps) {
  return (
    <div data-testid="floating-bar" data-instance={testId} className="floating-bar-slot" data-anchor={anchor}>
      <div className="floating-bar" data-paper={usePaper()} data-interactive="">
        <FloatingBarBadge badge={badge} />
        {children}
      </div>
    </div>
  );
}

export function FloatingBarBadge({ badge }: { badge?: string | null }) {
  return badge ? <span className="floating-bar-badge">{badge}</span> : null;
}

export function FloatingBarPrompt({ testId, text }: { testId?: string; text: string }) {
  return (
    <span data-testid={testId} className="floating-bar-prompt">
      {text}
    </span>
  );
}

export interface FloatingBarButtonProps {
  tone?: string;
  testId?: string;
  busy?: boolean;
  onClick?: () => void;
  children?: ReactNode;
}

export function FloatingBarButton({ tone, testId, busy, onClick, children }: FloatingBarButtonProps) {
  return (
    <button
      type="button"
      data-testid={testId}
      className="floating-bar-btn corvane-ia"
      data-tone={tone}
      aria-busy={busy || undefined}
      onClick={busy ? undefined : onClick}
    >
      {children}
    </button>
  );
}
