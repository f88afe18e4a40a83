import type { ReactNode } from "react";
import { useNavigate } from "react-router";
import { useLoadReadingPrefs } from "#core/reader/preferences/useLoadReadingPrefs.ts";
import { usePageColorOverrides } from "#core/reader/preferences/usePageColorOverrides.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { PaperContext } from "#design/foundations/PaperContext.ts";
import { PlatformContext } from "#design/foundations/PlatformContext.ts";
import { LinkNavigatorContext } from "#design/interaction/useInAppLink.ts";
import { OAuthReturnListener } from "../oauth/OAuthReturnListener.tsx";
import { AppWindow } from "./AppWindow.tsx";
import { DocumentTitle } from "./DocumentTitle.tsx";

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
