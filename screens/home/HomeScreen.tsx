import { type RefObject, useState } from "react";
import { useT } from "#core/base/locale/translate.ts";
import { BOTTOM_BAR_INSET_CLASS, PageShell } from "#design/pages/PageShell.tsx";
import { ShelfErrorBanner } from "#screens/toasts/ShelfErrorBanner.tsx";
import { DropVeil } from "#screens/upload/DropVeil.tsx";
import { UploadModalHost } from "#screens/upload/UploadModalHost.tsx";
import { AppTopBar } from "../top-bar/AppTopBar.tsx";
import { HOME_TAB_BODIES, homePageTitleKey, useHomeTab } from "../top-bar/homeTabs.ts";
import { UserMenuSurface } from "../top-bar/user-menu/UserMenuSurface.tsx";
import { ShelfPanel } from "./shelf/ShelfPanel.tsx";
import { type BookShelf, useBookShelf } from "./shelf/useBookShelf.ts";

/** `viewport` is the element that dialogs cover. */
export function HomeScreen({ viewport }: { viewport: RefObject<HTMLElement | null> }) {
  const t = useT();
  const { active, switchTab } = useHomeTab();
  const shelf = useBookShelf();
  /** The open upload dialog, and the file that was dropped to open it. */
  const [upload, setUpload] = useState<{ file?: File } | null>(null);
  const openUpload = () => setUpload({});
  const TabBody = HOME_TAB_BODIES[active];
  return (
    <PageShell testId="home" column clipClass="u-abs-fill">
      <div className="el-chrome">
        <AppTopBar
          title={t(homePageTitleKey(active))}
          active={active}
          onSwitch={switchTab}
          onOpenUpload={openUpload}
          renderUserMenuSurface={(close) => <UserMenuSurface close={close} />}
        />
      </div>
      {TabBody ? (
        <>
          <HomeBanners shelf={shelf} />
          <TabBody />
        </>
      ) : (
        <main className={`el-screen ${BOTTOM_BAR_INSET_CLASS}`} data-tour-target="shelf">
          <HomeBanners shelf={shelf} />
          <ShelfPanel shelf={shelf} onUpload={openUpload} />
        </main>
      )}
      {!upload && <DropVeil onFile={(file) => setUpload({ file })} />}
      <UploadModalHost
        viewport={viewport}
        open={upload !== null}
        file={upload?.file}
        onClose={() => setUpload(null)}
        onSuccess={() => {
          setUpload(null);
          shelf.showNewest();
        }}
      />
    </PageShell>
  );
}

function HomeBanners({ shelf }: { shelf: BookShelf }) {
  return shelf.failed ? <ShelfErrorBanner onRetry={() => void shelf.retry()} /> : null;
}
