import { useNavigate } from "react-router";
import { useDesktopT, useT } from "#core/base/locale/translate.ts";
import { userDisplayName, userEmail } from "#core/home/userDisplay.ts";
import { useAuthStore } from "#core/session/useAuthStore.ts";
import { ReaderMenuItem, ReaderMenuSurface } from "#design/reader/ReaderMenuSurface.tsx";
import { USER_MENU_LINKS } from "./userMenuLinks.ts";

/** The user menu of the wide layout. */
export function UserMenuSurface({ close }: { close: () => void }) {
  const t = useT();
  const desktopT = useDesktopT();
  const navigate = useNavigate();
  const user = useAuthStore((state) => state.user);
  const thenClose = (go: () => unknown) => () => {
    void go();
    close();
  };
  return (
    <ReaderMenuSurface testId="user-menu-dropdown" userName={userDisplayName(user)} email={userEmail(user)}>
      {USER_MENU_LINKS.filter(({ only }) => only !== "compact").map(({ name, label, icon, href }) => (
        <ReaderMenuItem
          key={name}
          testId={`user-menu-${name}-link`}
          icon={icon}
          label={label(t, desktopT)}
          onClick={thenClose(() => navigate(href))}
        />
      ))}
      <ReaderMenuItem
        testId="user-menu-signout"
        icon="log-out"
        label={t("home.signOut")}
        onClick={thenClose(() => useAuthStore.getState().logout())}
      />
    </ReaderMenuSurface>
  );
}
