/*
 * Shows a message with a dismiss button and, if given, one action. It sets no timer and hides
 * nothing itself: both buttons only call back, and the owner removes the toast.
 */
import { Icon } from "../foundations/Icon.tsx";
import { mergeClassNames } from "../foundations/markup.ts";

export interface ToastProps {
  /** The first line is the message, the rest its detail. */
  message: string;
  onDismiss: () => void;
  /**
   * An error is announced as an alert, which interrupts a screen reader; a plain toast is a
   * status, which waits.
   */
  tone?: "plain" | "error";
  dismissLabel: string;
  action?: { label: string; onAction: () => void };
  className?: string;
}

export function Toast({ message, onDismiss, tone = "plain", dismissLabel, action, className }: ToastProps) {
  // "Not saved\nThe disk\nis full" gives the body "Not saved" and the detail "The disk\nis full".
  // A single line leaves the detail empty, and its paragraph is left out.
  const [body, ...rest] = message.split("\n");
  const detail = rest.join("\n");
  return (
    <div
      data-testid="toast"
      className={mergeClassNames("toast", className)}
      data-tone={tone}
      role={tone === "error" ? "alert" : "status"}
    >
      <div className="toast-text">
        <p className="toast-body">{body}</p>
        {detail !== "" && <p className="toast-detail">{detail}</p>}
        {action && (
          <button
            type="button"
            data-testid="toast-action"
            className="toast-action corvane-ia"
            onClick={action.onAction}
          >
            {action.label}
          </button>
        )}
      </div>
      <button
        type="button"
        data-testid="toast-dismiss"
        data-interactive=""
        className="toast-dismiss corvane-ia corvane-hit"
        aria-label={dismissLabel}
        title={dismissLabel}
        onClick={onDismiss}
      >
        <Icon name="x" size={14} />
      </button>
    </div>
  );
}
