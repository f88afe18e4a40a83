import { type ComponentProps, type MouseEvent, type ReactNode, useId } from "react";
import { flagAttr } from "../foundations/markup.ts";
import { useModalFocus } from "../interaction/useModalFocus.ts";
import { DialogTitleContext } from "./dialogTitle.ts";

export interface ScrimProps {
  onDismiss?: () => void;
  children?: ReactNode;
}

export interface ModalShellProps extends ScrimProps {
  dock?: "bottom" | "sheet";
  scrim?: "plain" | "upload" | "sheet" | "black";
  /** Leaves what lies behind unblurred: without a graphics card, to blur it takes 45 ms of each frame. */
  clear?: boolean;
}

/** A click on the scrim itself, not on what it carries. The second one of a double click still meant what opened it. */
export function dismissOnScrim(onDismiss: (() => void) | undefined) {
  return (event: MouseEvent) => {
    if (event.target === event.currentTarget && event.detail < 2) onDismiss?.();
  };
}

export function ModalShell({ onDismiss, dock, scrim = "upload", clear, children }: ModalShellProps) {
  return (
    <Scrim
      onDismiss={onDismiss}
      onEscape={onDismiss}
      data-testid="modal-shell"
      data-scrim={scrim}
      data-clear={flagAttr(clear)}
      data-dock={dock}
    >
      {children}
    </Scrim>
  );
}

/** A scrim whose owner minds the Escape key itself. `label` names a dialog without a title. */
export function ModalScrim({ onDismiss, label, children }: ScrimProps & { label?: string }) {
  return (
    <Scrim onDismiss={onDismiss} aria-label={label}>
      {children}
    </Scrim>
  );
}

function Scrim({
  onDismiss,
  onEscape,
  children,
  ...attributes
}: ScrimProps & { onEscape?: () => void } & ComponentProps<"div">) {
  const titleId = useId();
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: Escape does the same
    <div
      ref={useModalFocus(onEscape)}
      className="modal-shell"
      role="dialog"
      aria-modal="true"
      aria-labelledby={attributes["aria-label"] ? undefined : titleId}
      tabIndex={-1}
      onClick={dismissOnScrim(onDismiss)}
      {...attributes}
    >
      <DialogTitleContext value={titleId}>{children}</DialogTitleContext>
    </div>
  );
}
