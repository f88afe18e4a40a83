/*
 * Shows a failure with a button to try again. The alert role has screen readers announce it when
 * it appears. It stays until the caller removes it, since onRetry is all that a press does.
 */
import { Button } from "../foundations/Button.tsx";
import { mergeClassNames } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";

export interface ErrorBannerProps {
  message: string;
  retryLabel: string;
  onRetry: () => void;
  className?: string;
}

export function ErrorBanner({ message, retryLabel, onRetry, className }: ErrorBannerProps) {
  return (
    <div
      data-testid="error-banner"
      className={mergeClassNames("error-banner", className)}
      data-paper={usePaper()}
      role="alert"
    >
      <p className="error-banner-message">{message}</p>
      <div className="sc-host">
        <Button variant="outline" size="sm" onClick={onRetry}>
          {retryLabel}
        </Button>
      </div>
    </div>
  );
}
