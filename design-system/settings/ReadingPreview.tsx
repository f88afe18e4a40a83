/*
 * Shows sample content on the current paper, styled by the variables the caller passes in.
 */
import type { CSSProperties, ReactNode } from "react";
import { usePaper } from "../foundations/PaperContext.ts";

export interface ReadingPreviewProps {
  /**
   * Ends up in `data-instance`; `data-testid` is the same for each preview.
   */
  testId?: string;
  children?: ReactNode;
  /** The sample's font family, size and colours: `--rp-family`, `--rp-fs` and the like. */
  surface?: CSSProperties;
  /**
   * Null and an empty string both leave the `data-tex` attribute out.
   */
  texture?: string | null;
}

export function ReadingPreview({ testId, children, surface, texture }: ReadingPreviewProps) {
  return (
    <div
      data-testid="reading-preview"
      data-instance={testId}
      className="reading-preview"
      data-paper={usePaper()}
      data-tex={texture || undefined}
      style={surface}
    >
      {children}
    </div>
  );
}
