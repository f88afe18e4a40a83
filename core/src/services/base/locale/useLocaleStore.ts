import { create } from "zustand";
import { platform } from "../registry/platform.ts";
import { loadMessages } from "./messages.ts";
import { isUiLocale, type UiLocale } from "./uiLocales.ts";

const STORAGE_KEY = "corvane-ui-locale";

interface LocaleState {
  locale: UiLocale;
  /** True until the start-up step has applied the stored choice. */
  hydrating: boolean;
  setLocale(locale: UiLocale): Promise<void>;
}

export const useLocaleStore = create<LocaleState>((set) => ({
  locale: "en",
  hydrating: true,
  async setLocale(locale) {
    platform.storage.set(STORAGE_KEY, locale);
    await loadMessages(locale);
    // Another language may have been picked while this one was being read.
    if (platform.storage.get(STORAGE_KEY) === locale) set({ locale });
  },
}));

useLocaleStore.subscribe(({ locale }) => {
  if (typeof document !== "undefined") document.documentElement.lang = locale;
});

/** Start-up step, to be awaited before the first render: applies the stored choice and reads its texts. */
export async function hydrateLocale(explicit?: UiLocale): Promise<void> {
  const picked = explicit ?? platform.storage.get(STORAGE_KEY);
  const locale = isUiLocale(picked) ? picked : "en";
  await loadMessages(locale);
  if (locale !== "en") platform.storage.set(STORAGE_KEY, locale);
  useLocaleStore.setState({ locale, hydrating: false });
}
