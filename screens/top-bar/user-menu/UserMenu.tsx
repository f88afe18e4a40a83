import { type ReactNode, useState } from "react";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { userDisplayName, userInitial } from "#core/home/userDisplay.ts";
import { useAuthStore } from "#core/session/useAuthStore.ts";
import { AvatarInitial } from "#design/foundations/AvatarInitial.tsx";
import { useCompact } from "#design/foundations/sizeClass.ts";
import { MENU_TRIGGER_SELECTOR } from "#design/interaction/outsidePress.ts";
import { useOutsideDismiss } from "#design/interaction/useOutsideDismiss.ts";
import type { HomeTabsProps } from "../HomeTabs.tsx";
import "./userMenu.css";
import { UserMenuSheet } from "./UserMenuSheet.tsx";

interface UserMenuProps {
  /** "external": the caller draws the button. */
  trigger?: "external";
  /** For callers that mount the button and the panel in different places. */
  part?: "trigger" | "panel";
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
  /** Draws the avatar as the reader's header has it. */
  compact?: boolean;
  /** The tabs of Home, for which the top bar has no room where the sheet is shown. */
  tabs?: HomeTabsProps;
  /** The menu of the wide layout, mounted while open. */
  children?: ReactNode;
}

/** The menu of the signed-in user: a sheet on the compact layout, the caller's panel on wide ones. */
export function UserMenu({ trigger, part, compact, tabs, children, ...openState }: UserMenuProps) {
  const user = useAuthStore((state) => state.user);
  const isCompactLayout = useCompact();
  const [open, setOpen] = useOpenState(openState);
  const hasPanel = part !== "trigger";
  const close = (source: "clickOutside" | "sheet") => {
    clientLogger.info("[UserMenu] close", { source, open });
    setOpen(false);
  };
  const inside = useOutsideDismiss(() => close("clickOutside"), {
    open: open && hasPanel,
    ignore: MENU_TRIGGER_SELECTOR,
  });
  return (
    <div ref={inside} data-testid="user-menu" className="u-contents">
      {trigger !== "external" && part !== "panel" && (
        <button
          type="button"
          data-testid="user-menu-btn"
          data-menu-trigger=""
          className="um-trigger corvane-ia"
          title={userDisplayName(user)}
          aria-label={userDisplayName(user)}
          aria-haspopup="menu"
          aria-expanded={open}
          onClick={() => setOpen(!open)}
        >
          <AvatarInitial initial={userInitial(user)} variant={compact ? "reader" : "shelf"} />
        </button>
      )}
      {open && hasPanel && isCompactLayout && (
        <div className="u-layer-sheet-hi">
          <UserMenuSheet tabs={tabs} onClose={() => close("sheet")} />
        </div>
      )}
      {children}
    </div>
  );
}

function useOpenState({ open, onOpenChange }: Pick<UserMenuProps, "open" | "onOpenChange">) {
  const [ownOpen, setOwnOpen] = useState(false);
  const change = (next: boolean) => {
    if (open === undefined) setOwnOpen(next);
    onOpenChange?.(next);
  };
  return [open ?? ownOpen, change] as const;
}
