import type { ReactNode } from "react";
import { createPortal } from "react-dom";
import { ActionSheetScrim } from "#design/dialogs/ActionSheet.tsx";

interface HeaderSheetProps {
  testId: string;
  scrimTestId: string;
  close: () => void;
  children: ReactNode;
}

/** What a button of the header opens on the compact layout. Inside the header it would have only the header's room. */
export function HeaderSheet({ testId, scrimTestId, close, children }: HeaderSheetProps) {
  return createPortal(
    <div data-testid={testId}>
      <ActionSheetScrim testId={scrimTestId} onDismiss={close}>
        {children}
      </ActionSheetScrim>
    </div>,
    document.querySelector(".el-reader") ?? document.body,
  );
}
