import { useT } from "#core/base/locale/translate.ts";
import { userDisplayName, userEmail } from "#core/home/userDisplay.ts";
import { useAuthStore } from "#core/session/useAuthStore.ts";
import { Icon } from "#design/foundations/Icon.tsx";
import { flagAttr } from "#design/foundations/markup.ts";
import { usePaper } from "#design/foundations/PaperContext.ts";
import { walkWithArrows } from "#design/interaction/arrowKeys.ts";
import { useMenuFocus } from "#design/interaction/useMenuFocus.ts";
import "./userMenu.css";

export interface UserMenuItem {
  label: string;
  icon: string;
  testId: string;
  go: () => void;
}

export interface UserMenuModel {
  userName: string;
  email: string;
  items: UserMenuItem[];
}

/** The user menu of the wide layout. */
function useDesktopUserMenuModel(): UserMenuModel {
  const t = useT();
  const user = useAuthStore((state) => state.user);
  return {
    userName: userDisplayName(user),
    email: userEmail(user),
    items: [
      {
        label: t("home.signOut"),
        icon: "log-out",
        testId: "user-menu-signout",
        go: () => void useAuthStore.getState().logout(),
      },
    ],
  };
}

export function UserMenuSurface({ close }: { close: () => void }) {
  const paper = usePaper();
  const { userName, email, items } = useDesktopUserMenuModel();
  const hasHeader = userName !== "" || email !== "";
  return (
    <div
      ref={useMenuFocus()}
      role="menu"
      tabIndex={-1}
      data-testid="user-menu-dropdown"
      className="rms-surface"
      data-paper={paper}
      onKeyDown={walkWithArrows}
    >
      {hasHeader && (
        <div className="rms-header">
          {userName && <p className="rms-name">{userName}</p>}
          {email && <p className="rms-email">{email}</p>}
        </div>
      )}
      <div className="rms-list" data-after-header={flagAttr(hasHeader)}>
        {items.map(({ label, icon, testId, go }) => (
          <button
            key={testId}
            type="button"
            role="menuitem"
            data-testid={testId}
            className="rhp-item corvane-ia"
            data-paper={paper}
            onClick={() => {
              go();
              close();
            }}
          >
            <Icon name={icon} size={15} className="rhp-item-icon" />
            {label}
          </button>
        ))}
      </div>
    </div>
  );
}
