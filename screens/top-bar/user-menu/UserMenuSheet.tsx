import { useState } from "react";
import { Link } from "react-router";
import { useDesktopT, useT } from "#core/base/locale/translate.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { userEmail } from "#core/home/userDisplay.ts";
import { useAuthStore } from "#core/session/useAuthStore.ts";
import { ActionSheet, ActionSheetCancel, ActionSheetScrim } from "#design/dialogs/ActionSheet.tsx";
import { HomeTabs, type HomeTabsProps } from "../HomeTabs.tsx";
import { USER_MENU_LINKS } from "./userMenuLinks.ts";

interface UserMenuSheetProps {
  tabs?: HomeTabsProps;
  onClose: () => void;
}

/** The user menu of the compact layout. */
export function UserMenuSheet({ tabs, onClose }: UserMenuSheetProps) {
  const t = useT();
  const desktopT = useDesktopT();
  const email = userEmail(useAuthStore((state) => state.user));
  return (
    <div data-testid="user-menu-sheet" className="u-contents">
      <ActionSheetScrim testId="user-sheet" onDismiss={onClose}>
        {tabs && (
          <div className="user-sheet-tabs">
            <HomeTabs
              active={tabs.active}
              onSwitch={(tab) => {
                tabs.onSwitch(tab);
                onClose();
              }}
            />
          </div>
        )}
        <ActionSheet
          testId="user-sheet-list"
          heading={email}
          items={[
            ...USER_MENU_LINKS.filter(({ only }) => only !== "wide").map(({ name, label, href }) => ({
              label: label(t, desktopT),
              render: (className: string) => (
                <Link
                  role="menuitem"
                  data-testid={`user-sheet-${name}-link`}
                  className={className}
                  to={href}
                  onClick={onClose}
                >
                  {label(t, desktopT)}
                </Link>
              ),
            })),
            {
              label: t("home.signOut"),
              render: (className) => <SheetSignOutItem className={className} onClose={onClose} />,
            },
          ]}
        />
        <ActionSheetCancel label={t("common.cancel")} onCancel={onClose} />
      </ActionSheetScrim>
    </div>
  );
}

function SheetSignOutItem({ className, onClose }: { className: string; onClose: () => void }) {
  const t = useT();
  const [busy, setBusy] = useState(false);
  const signOut = async () => {
    if (busy) return;
    setBusy(true);
    try {
      await useAuthStore.getState().logout();
    } catch (error) {
      clientLogger.report.error("[user-sheet] sign out failed", error);
    }
    setBusy(false);
    onClose();
  };
  return (
    <button
      type="button"
      role="menuitem"
      data-testid="user-sheet-signout"
      data-danger=""
      className={className}
      aria-busy={busy || undefined}
      onClick={signOut}
    >
      {t("home.signOut")}
    </button>
  );
}
