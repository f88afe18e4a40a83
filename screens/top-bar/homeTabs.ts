import { analytics } from "#core/base/analytics/analytics.ts";
import { HomeTabSwitch } from "#core/base/analytics/analyticsEvents.ts";
import { useUrlLocation } from "#core/base/registry/urlLocation.ts";
import { type HomeTab, useHomeTabStore } from "#core/home/useHomeTabStore.ts";
import type { MainKey } from "#locales/catalogs.ts";
import { addressAsLeft } from "../common/addressAsLeft.ts";

const LABELS: Record<HomeTab, { tab: MainKey; page: MainKey }> = {
  shelf: { tab: "home.tabs.shelf", page: "home.myBooks" },
  vocab: { tab: "home.tabs.vocab", page: "home.tabs.vocab" },
  notes: { tab: "home.tabs.notes", page: "home.tabs.notes" },
  library: { tab: "home.tabs.library", page: "home.tabs.library" },
};

export const HOME_TABS = Object.keys(LABELS) as HomeTab[];

export const homeTabLabelKey = (tab: HomeTab): MainKey => LABELS[tab].tab;
export const homePageTitleKey = (tab: HomeTab): MainKey => LABELS[tab].page;

export function useSwitchHomeTab(): (tab: HomeTab) => void {
  const { replace } = useUrlLocation();
  return (tab) => {
    useHomeTabStore.getState().setActive(tab);
    analytics.track(HomeTabSwitch, { tab });
    replace(`/?tab=${tab}`);
  };
}

export interface HomeTabControl {
  active: HomeTab;
  switchTab: (tab: HomeTab) => void;
}

/** The tab of the address, else the one kept from last time. */
export function useHomeTab(): HomeTabControl {
  const { params } = useUrlLocation();
  const stored = useHomeTabStore((state) => state.active);
  return { active: tabOf(params, stored), switchTab: useSwitchHomeTab() };
}

function tabOf(params: URLSearchParams, stored: HomeTab): HomeTab {
  const asked = [params.get("tab"), stored];
  return asked.map((name) => HOME_TABS.find((tab) => tab === name)).find(Boolean) ?? "shelf";
}

/** The address of a tab, with its page and filters if Home was left on it. */
export function homeTabAsLeft(tab: HomeTab): string {
  const home = addressAsLeft("/");
  const { searchParams } = new URL(home, location.origin);
  return tabOf(searchParams, useHomeTabStore.getState().active) === tab ? home : `/?tab=${tab}`;
}
