/*
 * Lays a titled modal panel over the page, its header standing outside the part that scrolls.
 * Escape, the backdrop and the close button all lead to the same onDismiss. There is no open state
 * in here, so the panel stays until its owner stops rendering it.
 */
import { type ReactNode, useId } from "react";
import { Button } from "../foundations/Button.tsx";
import { IconSlot } from "../foundations/IconSlot.tsx";
import { ICON_SIZES } from "../foundations/icons.ts";
import { mergeClassNames } from "../foundations/markup.ts";
import { ScrollArea } from "../foundations/ScrollArea.tsx";
import { useModalFocus } from "../interaction/useModalFocus.ts";

export interface SlideOverProps {
  title: string;
  onDismiss: () => void;
  closeIcon: ReactNode;
  /**
   * Becomes the aria-label of the close button, whose only content is the icon.
   */
  closeLabel: string;
  children?: ReactNode;
  className?: string;
}

/**
 * The backdrop is a sibling of the panel, not its parent, so clicks in the panel don't bubble into
 * it and its handler needs no check of the target.
 */
export function SlideOver({ title, onDismiss, closeIcon, closeLabel, children, className }: SlideOverProps) {
  const titleId = useId();
  return (
    <div
      ref={useModalFocus(onDismiss)}
      data-testid="slide-over"
      data-interactive=""
      className={mergeClassNames("slide-over", className)}
      role="dialog"
      aria-modal="true"
      aria-labelledby={titleId}
      tabIndex={-1}
    >
      <div className="slide-over-backdrop" aria-hidden="true" onClick={onDismiss} />
      <div className="slide-over-panel">
        <header className="slide-over-header">
          <h3 className="slide-over-title" id={titleId}>
            {title}
          </h3>
          <Button variant="ghost" size="icon-36" aria-label={closeLabel} onClick={onDismiss}>
            <IconSlot size={ICON_SIZES.md}>{closeIcon}</IconSlot>
          </Button>
        </header>
        <ScrollArea className="slide-over-scroll">
          <div className="slide-over-body">{children}</div>
        </ScrollArea>
      </div>
    </div>
  );
}
