import { type ReactNode, useCallback, useEffect } from "react";
import { useNavigate } from "react-router";
import { useDesktopT, useT } from "#core/base/locale/translate.ts";
import { useReaderPaperColor } from "#core/reader/preferences/effectivePrefs.ts";
import { useLoadReadingPrefs } from "#core/reader/preferences/useLoadReadingPrefs.ts";
import { usePageColorOverrides } from "#core/reader/preferences/usePageColorOverrides.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { ColorNameContext } from "#design/foundations/ColorNameContext.ts";
import { cssVars } from "#design/foundations/markup.ts";
import { PaperContext, usePaper } from "#design/foundations/PaperContext.ts";
import { PlatformContext } from "#design/foundations/PlatformContext.ts";
import { plainColor } from "#design/ink/plainColor.ts";
import { LinkNavigatorContext } from "#design/interaction/useInAppLink.ts";
import { OAuthReturnListener } from "../oauth/OAuthReturnListener.tsx";

interface DesktopAppShellProps {
  /** Whether the screen at an address can be drawn without loading anything. */
  isScreenThere: (address: string) => boolean;
  children: ReactNode;
}

export function DesktopAppShell(props: DesktopAppShellProps) {
  return (
    <div className="u-contents">
      <DesktopProviders {...props} />
    </div>
  );
}

/** What every screen may rely on: the kind of host, in-app links and the paper. */
export function DesktopProviders({ isScreenThere, children }: DesktopAppShellProps) {
  const t = useDesktopT();
  const navigate = useNavigate();
  // The router would draw the old screen once more before it turns to the new one, which is right only while that is loaded.
  const followLink = useCallback(
    (address: string) => void navigate(address, { flushSync: isScreenThere(address) }),
    [navigate, isScreenThere],
  );
  const night = useReaderStore((state) => state.theme === "dark");
  useLoadReadingPrefs();
  usePageColorOverrides();
  return (
    <PlatformContext value="desktop">
      <LinkNavigatorContext value={followLink}>
        <PaperContext value={night ? "night" : undefined}>
          <ColorNameContext value={(color) => t(`notes.color.${plainColor(color)}`)}>
            <DocumentTitle />
            <OAuthReturnListener />
            <AppWindow>{children}</AppWindow>
          </ColorNameContext>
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
