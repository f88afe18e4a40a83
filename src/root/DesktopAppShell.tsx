import { type ReactNode, useEffect } from "react";
import { useNavigate } from "react-router";
import { useT } from "#core/base/locale/translate.ts";
import { useReaderPaperColor } from "#core/reader/preferences/effectivePrefs.ts";
import { useLoadReadingPrefs } from "#core/reader/preferences/useLoadReadingPrefs.ts";
import { usePageColorOverrides } from "#core/reader/preferences/usePageColorOverrides.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { cssVars } from "#design/foundations/markup.ts";
import { PaperContext, usePaper } from "#design/foundations/PaperContext.ts";
import { PlatformContext } from "#design/foundations/PlatformContext.ts";
import { LinkNavigatorContext } from "#design/interaction/useInAppLink.ts";
import { OAuthReturnListener } from "../oauth/OAuthReturnListener.tsx";

export function DesktopAppShell({ children }: { children: ReactNode }) {
  return (
    <div className="u-contents">
      <DesktopProviders>{children}</DesktopProviders>
    </div>
  );
}

/** What every screen may rely on: the kind of host, in-app links and the paper. */
export function DesktopProviders({ children }: { children: ReactNode }) {
  const navigate = useNavigate();
  const night = useReaderStore((state) => state.theme === "dark");
  useLoadReadingPrefs();
  usePageColorOverrides();
  return (
    <PlatformContext value="desktop">
      <LinkNavigatorContext value={navigate}>
        <PaperContext value={night ? "night" : undefined}>
          <DocumentTitle />
          <OAuthReturnListener />
          <AppWindow>{children}</AppWindow>
        </PaperContext>
      </LinkNavigatorContext>
    </PlatformContext>
  );
}

/** The window's full-size surface; its paper is the background of everything. */
export function AppWindow({ children }: { children: ReactNode }) {
  const paper = usePaper() === "night" ? "night" : "light";
  return (
    <div className="el-window" data-paper={paper} style={cssVars({ "--open-paper": useReaderPaperColor() })}>
      <div className="u-fill u-fill-slot">{children}</div>
    </div>
  );
}

function DocumentTitle() {
  const title = useT()("app.title");
  useEffect(() => {
    document.title = title;
  }, [title]);
  return null;
}
