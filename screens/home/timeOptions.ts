import type { MainKey } from "#locales/catalogs.ts";

/** How far back the lists of Home go. */
export const TIME_OPTIONS: readonly { value: string; label: MainKey }[] = [
  { value: "all", label: "home.tabs.timeAll" },
  { value: "week", label: "home.tabs.timeWeek" },
  { value: "month", label: "home.tabs.timeMonth" },
  { value: "quarter", label: "home.tabs.timeQuarter" },
  { value: "year", label: "home.tabs.timeYear" },
];
