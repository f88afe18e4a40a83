/*
 * Draws the inside of a drop surface in its two states: an invitation while there is no file, and
 * the picked file with a button to change it. Neither keeps any state; the owner chooses which to
 * render and hears of a change through a callback.
 */
import type { ReactNode } from "react";
import { iconCssUrl } from "../foundations/icons.ts";
import { cssVars } from "../foundations/markup.ts";

/** What stands inside a drop surface. */
export function DropStack({ children }: { children?: ReactNode }) {
  return <div className="drop-stack">{children}</div>;
}

export function DropEmpty({ prompt, hint }: { prompt: string; hint: string }) {
  return (
    <DropStack>
      <span className="drop-empty-icon" aria-hidden="true" style={cssVars({ "--icon": iconCssUrl("upload") })} />
      <div className="drop-text">
        <p className="drop-prompt">{prompt}</p>
        <p className="drop-hint" data-testid="drop-hint">
          {hint}
        </p>
      </div>
    </DropStack>
  );
}

export interface DropPickedProps {
  name: string;
  sizeLabel: string;
  changeLabel: string;
  /**
   * Called by the change button alone. The click ends there, so a handler on the surface around it
   * doesn't run too.
   */
  onClear: () => void;
  /** An upload is running, so that the file can't be changed any more. */
  locked?: boolean;
}

/**
 * Writes the stack's element itself, since DropStack takes only children and couldn't carry the
 * state attribute. While locked, the button is left out altogether, not just disabled.
 */
export function DropPicked({ name, sizeLabel, changeLabel, onClear, locked = false }: DropPickedProps) {
  return (
    <div className="drop-stack" data-state="picked">
      <span className="drop-picked-icon" aria-hidden="true">
        <span className="drop-file-icon" style={cssVars({ "--icon": iconCssUrl("file-text") })} />
        <span className="drop-check-badge">
          <span className="drop-check-icon" style={cssVars({ "--icon": iconCssUrl("check") })} />
        </span>
      </span>
      <div className="drop-text">
        <p className="drop-file-name" title={name}>
          {name}
        </p>
        <p className="drop-file-meta">{sizeLabel}</p>
      </div>
      {!locked && (
        <button
          type="button"
          className="drop-change-btn corvane-ia"
          onClick={(event) => {
            // The surface around it opens the file picker.
            event.stopPropagation();
            onClear();
          }}
        >
          {changeLabel}
        </button>
      )}
    </div>
  );
}
