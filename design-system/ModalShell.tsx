import { type MouseEvent, type ReactNode, useId } from "react";
import { DialogTitleContext } from "./dialogTitle.ts";
import { useModalFocus } from "./useModalFocus.ts";

export interface ScrimProps {
  onDismiss?: () => void;
  children?: ReactNode;
}

export interface ModalShellProps extends ScrimProps {
  dock?: "bottom" | "sheet";
  scrim?: "plain" | "upload" | "sheet" | "black";
}

/** A click on the scrim itself, not on what it carries. */
export function dismissOnScrim(onDismiss: (() => void) | undefined) {
  return (event: MouseEvent) => {
    if (event.target === event.currentTarget) onDismiss?.();
  };
}

export function ModalShell({ onDismiss, dock, scrim = "upload", children }: ModalShellProps) {
  const titleId = useId();
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: Escape does the same
    <div
      ref={useModalFocus(onDismiss)}
      data-testid="modal-shell"
      className="modal-shell"
      data-scrim={scrim}
      data-dock={dock}
      role="dialog"
      aria-modal="true"
      aria-labelledby={titleId}
      tabIndex={-1}
      onClick={dismissOnScrim(onDismiss)}
    >
      <DialogTitleContext value={titleId}>{children}</DialogTitleContext>
    </div>
  );
}

/** A scrim whose owner minds the Escape key itself. */
export function ModalScrim({ onDismiss, children }: ScrimProps) {
  const titleId = useId();
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the owner minds the Escape key
    <div
      ref={useModalFocus()}
      className="modal-shell"
      role="dialog"
      aria-modal="true"
      aria-labelledby={titleId}
      tabIndex={-1}
      onClick={dismissOnScrim(onDismiss)}
    >
      <DialogTitleContext value={titleId}>{children}</DialogTitleContext>
    </div>
  );
}

export const DialogScrim = ModalScrim;
