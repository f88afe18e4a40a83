import { useState } from "react";
import { createPortal } from "react-dom";
import { useT } from "#core/base/locale/translate.ts";
import { ActionSheet, ActionSheetScrim } from "#design/dialogs/ActionSheet.tsx";
import { AnchoredLayer } from "#design/interaction/AnchoredLayer.tsx";
import { bookMenuLeft, bookMenuTop } from "./menuPlace.ts";

interface BookContextMenuProps {
  /** The card that was pressed. */
  anchorRect: DOMRect;
  onClose: () => void;
  onRename: () => void;
  onDelete: () => void;
}

export function BookContextMenu({ anchorRect, onClose, onRename, onDelete }: BookContextMenuProps) {
  const t = useT();
  const [armed, setArmed] = useState(false);
  const closeAfter = (action: () => void) => () => {
    onClose();
    action();
  };
  return createPortal(
    <ActionSheetScrim testId="book-context-menu" onDismiss={onClose}>
      <AnchoredLayer
        align="corner"
        x={bookMenuLeft(anchorRect, window.innerWidth)}
        y={bookMenuTop(anchorRect, window.innerHeight)}
      >
        <ActionSheet
          testId="book-context-menu-sheet"
          className="book-menu"
          items={[
            { label: t("home.renameBook"), testId: "menu-rename", go: closeAfter(onRename) },
            {
              label: t(armed ? "home.deleteConfirm" : "home.deleteBook"),
              testId: "menu-delete",
              danger: true,
              armed,
              go: armed ? closeAfter(onDelete) : () => setArmed(true),
            },
          ]}
        />
      </AnchoredLayer>
    </ActionSheetScrim>,
    document.body,
  );
}
