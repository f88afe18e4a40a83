import { useUrlLocation } from "#core/base/registry/urlLocation.ts";
import { type HomeTab, useHomeTabStore } from "#core/home/useHomeTabStore.ts";
import { HOME_TAB_BODIES } from "../home/homeTabBodies.ts";
import { ALL_HOME_TABS, useSwitchHomeTab } from "./homeTabs.ts";

export const HOME_TABS = ALL_HOME_TABS.filter((tab) => tab === "shelf" || HOME_TAB_BODIES[tab]);

export interface HomeTabControl {
  active: HomeTab;
  switchTab: (tab: HomeTab) => void;
}

/** The tab of the address, else the one kept from last time. */
export function useHomeTab(): HomeTabControl {
  const { params } = useUrlLocation();
  const stored = useHomeTabStore((state) => state.active);
  const asked = [params.get("tab"), stored];
  return {
    active: asked.map((name) => HOME_TABS.find((tab) => tab === name)).find(Boolean) ?? "shelf",
    switchTab: useSwitchHomeTab(),
  };
}
