import { createContext, useContext } from "react";

export type Platform = "web" | "desktop";

export const PlatformContext = createContext<Platform>("web");

export function usePlatform(): Platform {
  return useContext(PlatformContext);
}

/** Present and empty on the desktop platform, absent elsewhere. */
export function useDesktopAttr(): "" | undefined {
  return usePlatform() === "desktop" ? "" : undefined;
}
