import type { ReactNode } from "react";
import { useT } from "#core/base/locale/translate.ts";
import { PageShell } from "#design/pages/PageShell.tsx";
import { VocabPage } from "#design/review/VocabPage.tsx";
import "../home/home.css";
import { AppTopBar } from "../top-bar/AppTopBar.tsx";
import { useSwitchHomeTab } from "../top-bar/homeTabs.ts";
import { UserMenuSurface } from "../top-bar/user-menu/UserMenuSurface.tsx";

/** The pages of words belong to a tab of Home. */
export function VocabularyFrame({ children }: { children: ReactNode }) {
  const t = useT();
  return (
    <PageShell testId="vocabulary" column clipClass="u-abs-fill">
      <div className="el-chrome">
        <AppTopBar
          title={t("vocab.title")}
          active="vocab"
          onSwitch={useSwitchHomeTab()}
          renderUserMenuSurface={(close) => <UserMenuSurface close={close} />}
        />
      </div>
      <VocabPage>{children}</VocabPage>
    </PageShell>
  );
}
