import { useDesktopT } from "#core/base/locale/translate.ts";
import { PageShell } from "#design/pages/PageShell.tsx";
import { useWayBackToBook } from "../common/addressAsLeft.ts";
import { AppTopBar } from "../top-bar/AppTopBar.tsx";
import { useSwitchHomeTab } from "../top-bar/homeTabs.ts";
import { UserMenuSurface } from "../top-bar/user-menu/UserMenuSurface.tsx";
import { VoiceLibrary } from "./VoiceLibrary.tsx";

export function VoicesPage() {
  const t = useDesktopT();
  return (
    <PageShell testId="voices" column clipClass="u-abs-fill">
      <div className="el-chrome">
        <AppTopBar
          title={t("tts.voices.title")}
          onBack={useWayBackToBook()}
          active={null}
          onSwitch={useSwitchHomeTab()}
          renderUserMenuSurface={(close) => <UserMenuSurface close={close} />}
        />
      </div>
      <VoiceLibrary tourTarget="voices" />
    </PageShell>
  );
}
