import { SelectionToolbarButton, type SelectionToolbarButtonProps } from "#design/reader/SelectionToolbar.tsx";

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
