import { SelectionToolbarButton, type SelectionToolbarButtonProps } from "#design/reader/SelectionToolbar.tsx";
import type { PendingPassage } from "./useTextSelection.ts";

/** What each button for a selected passage is made with. */
export interface SelectionButtonProps {
  passage: PendingPassage;
}

interface PassageButtonProps extends Omit<SelectionToolbarButtonProps, "onClick"> {
  run: () => void;
}

/** Does something with the selected passage, which is no longer selected afterwards. */
export function PassageButton({ run, ...button }: PassageButtonProps) {
  const runOnce = () => {
    run();
    window.getSelection()?.removeAllRanges();
  };
  return <SelectionToolbarButton {...button} onClick={runOnce} />;
}
