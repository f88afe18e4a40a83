import type { ComponentType } from "react";
import { analytics } from "#core/base/analytics/analytics.ts";
import { HomeTabSwitch } from "#core/base/analytics/analyticsEvents.ts";
import { useUrlLocation } from "#core/base/registry/urlLocation.ts";
import { type HomeTab, useHomeTabStore } from "#core/home/useHomeTabStore.ts";
import type { MainKey } from "#locales/catalogs.ts";

/** The bodies of all tabs but the shelf, which the home screen draws itself. A tab without a body does not exist yet. */
export const HOME_TAB_BODIES: Partial<Record<HomeTab, ComponentType>> = {};

const LABELS: Record<HomeTab, { tab: MainKey; page: MainKey }> = {
  shelf: { tab: "home.tabs.shelf", page: "home.myBooks" },
  vocab: { tab: "home.tabs.vocab", page: "home.tabs.vocab" },
  notes: { tab: "home.tabs.notes", page: "home.tabs.notes" },
  library: { tab: "home.tabs.library", page: "home.tabs.library" },
};

export const HOME_TABS = (Object.keys(LABELS) as HomeTab[]).filter((tab) => tab === "shelf" || HOME_TAB_BODIES[tab]);

export const homeTabLabelKey = (tab: HomeTab): MainKey => LABELS[tab].tab;
export const homePageTitleKey = (tab: HomeTab): MainKey => LABELS[tab].page;

export interface HomeTabControl {
  active: HomeTab;
  switchTab: (tab: HomeTab) => void;
}

/** The tab of the address, else the one kept from last time. */
export function useHomeTab(): HomeTabControl {
  const { params, replace } = useUrlLocation();
  const stored = useHomeTabStore((state) => state.active);
  const asked = [params.get("tab"), stored];
  return {
    active: asked.map((name) => HOME_TABS.find((tab) => tab === name)).find(Boolean) ?? "shelf",
    switchTab(tab) {
      useHomeTabStore.getState().setActive(tab);
      analytics.track(HomeTabSwitch, { tab });
      replace(`/?tab=${tab}`);
    },
  };
}
