/*
 * Draws a bar that quotes the selected text and offers to make it a chapter or to drop it. The
 * parent holds the state: both buttons merely call back, and the bar stays until the parent stops
 * rendering it.
 */
import { cssUrl, cssVars, mergeClassNames } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";

export interface TocStageBarProps {
  /** The selected text that would become a chapter. */
  quote: string;
  confirmLabel: string;
  confirmIconUrl?: string;
  dismissIconUrl?: string;
  dismissLabel?: string;
  onConfirm: () => void;
  onCancel: () => void;
  className?: string;
}

export function TocStageBar({
  quote,
  confirmLabel,
  confirmIconUrl,
  dismissIconUrl,
  dismissLabel,
  onConfirm,
  onCancel,
  className,
}: TocStageBarProps) {
  return (
    <div
      data-testid="toc-stage-bar"
      className={mergeClassNames("toc-stage", className)}
      data-paper={usePaper()}
      data-interactive=""
    >
      <span className="toc-stage-quote">“{quote}”</span>
      <button type="button" data-testid="toc-add-confirm" className="toc-stage-confirm corvane-ia" onClick={onConfirm}>
        <IconImage url={confirmIconUrl} />
        {confirmLabel}
      </button>
      <button
        type="button"
        data-testid="toc-add-dismiss"
        className="toc-stage-dismiss corvane-ia"
        aria-label={dismissLabel}
        title={dismissLabel}
        onClick={onCancel}
      >
        <IconImage url={dismissIconUrl} />
      </button>
    </div>
  );
}

/**
 * Without a URL, or with an empty one, no element is drawn at all. The icon is hidden from screen
 * readers, so the dismiss button takes its name from `dismissLabel`.
 */
function IconImage({ url }: { url?: string }) {
  return url ? <span aria-hidden="true" className="icon-image" style={cssVars({ "--icon": cssUrl(url) })} /> : null;
}
