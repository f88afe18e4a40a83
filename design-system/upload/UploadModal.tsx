/*
 * Draws the card of the upload dialog, as a modal or as a sheet that can be dragged away, and the
 * padding-free body element for its content.
 */
import type { ReactNode } from "react";
import { flagAttr } from "../foundations/markup.ts";
import { SKELETON_HOST_CLASS } from "../foundations/Skeleton.tsx";
import { useSheetDrag } from "../interaction/useSheetDrag.ts";

export interface UploadModalProps {
  testId?: string;
  visible: boolean;
  /** Shows a sheet at the bottom edge, with a grabber to pull it down by. */
  compact?: boolean;
  /**
   * Becomes the card's `data-tour-target`, by which a tour step finds it.
   */
  tourKey?: string;
  onDismiss?: () => void;
  children?: ReactNode;
}

export function UploadModal({ testId, visible, compact, tourKey, onDismiss, children }: UploadModalProps) {
  // Spread first on the card, so the attributes written after it win. The handle's props are used
  // only in compact form, where there is a grabber.
  const { handleProps, cardProps } = useSheetDrag(onDismiss);
  return (
    <div
      {...cardProps}
      data-testid="upload-modal"
      className="um-card"
      data-instance={testId}
      data-tour-target={tourKey}
      data-visible={visible}
      data-compact={flagAttr(compact)}
    >
      {compact && <span {...handleProps} data-testid="sheet-grabber" className="um-grabber" />}
      <div className={SKELETON_HOST_CLASS}>{children}</div>
    </div>
  );
}

export function UploadModalBody({ children }: { children?: ReactNode }) {
  return <div className="um-body">{children}</div>;
}
