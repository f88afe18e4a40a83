import { createElement, Fragment } from "react";
import { useTocEditStore } from "#core/reader/contents/useTocEditStore.ts";
import { SelectionToolbar } from "#design/reader/SelectionToolbar.tsx";
import { useAnchoredPlacement } from "../page/useAnchoredPlacement.ts";
import { type PendingPassage, useTextSelection } from "../selection/useTextSelection.ts";
import { SELECTION_BUTTONS } from "./selectionButtons.ts";

/** What can be done with the selected passage. */
export function SelectionBar() {
  const { pending } = useTextSelection();
  const isEditingToc = useTocEditStore((state) => state.editMode);
  return !isEditingToc && pending && <PlacedBar passage={pending} />;
}

function PlacedBar({ passage }: { passage: PendingPassage }) {
  const ref = useAnchoredPlacement("selectionBar", passage.box);
  const buttons = SELECTION_BUTTONS.map((Button) => createElement(Button, { passage }));
  return (
    <div ref={ref} className="el-selection-mount">
      <SelectionToolbar>{createElement(Fragment, null, ...buttons)}</SelectionToolbar>
    </div>
  );
}
