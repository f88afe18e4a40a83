import { useState } from "react";
import { createPortal } from "react-dom";
import { Link } from "react-router";
import { useT } from "#core/base/locale/translate.ts";
import { ActionSheet, ActionSheetScrim } from "#design/dialogs/ActionSheet.tsx";
import { AnchoredLayer } from "#design/interaction/AnchoredLayer.tsx";
import { bookSettingsHref } from "./BookCardHoverTabs.tsx";
import { bookMenuLeft, bookMenuTop } from "./menuPlace.ts";

interface BookContextMenuProps {
  bookId: string;
  /** The box of the pressed card. */
  anchorRect: DOMRect;
  onClose: () => void;
  onRename: () => void;
  onDelete: () => void;
}

export function BookContextMenu({ bookId, anchorRect, onClose, onRename, onDelete }: BookContextMenuProps) {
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
              label: t("home.bookSettings"),
              render: (className) => (
                <Link role="menuitem" className={className} to={bookSettingsHref(bookId)} onClick={onClose}>
                  {t("home.bookSettings")}
                </Link>
              ),
            },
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
