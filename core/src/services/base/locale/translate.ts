import { createContext, useCallback, useContext } from "react";
import type { DesktopKey, MainKey } from "#locales/catalogs.ts";
import { previewSamples } from "#locales/previewSamples.ts";
import type { TranslationValues } from "./formatTranslation.ts";
import { tWithDesktopCatalog, tWithMessages } from "./messages.ts";
import type { UiLocale } from "./uiLocales.ts";
import { useLocaleStore } from "./useLocaleStore.ts";

export type Translate = (key: MainKey, values?: TranslationValues) => string;
export type DesktopTranslate = (key: DesktopKey, values?: TranslationValues) => string;

/** A host that knows its page's language before the stored choice is read provides it here. */
export const LocaleOverrideContext = createContext<UiLocale | undefined>(undefined);

export function useUiLocale(): UiLocale {
  const override = useContext(LocaleOverrideContext);
  const locale = useLocaleStore((state) => state.locale);
  const hydrating = useLocaleStore((state) => state.hydrating);
  return (hydrating && override) || locale;
}

export function useT(): Translate {
  const locale = useUiLocale();
  return useCallback((key, values) => tWithMessages(locale, key, values), [locale]);
}

export function useDesktopT(): DesktopTranslate {
  const locale = useUiLocale();
  return useCallback((key, values) => tWithDesktopCatalog(locale, key, values), [locale]);
}

export function useSetLocale(): (locale: UiLocale) => Promise<void> {
  return useLocaleStore((state) => state.setLocale);
}

/** What a voice of this language ("de_DE", "zh-HK") says when it is tried out. English where we have no sentence. */
export function previewSampleFor(language: string): string {
  const samples: Readonly<Record<UiLocale, string>> = previewSamples;
  const known = Object.entries(samples).find(([locale]) => primarySubtag(locale) === primarySubtag(language));
  return known?.[1] ?? samples.en;
}

function primarySubtag(code: string): string {
  return code.toLowerCase().split(/[-_]/, 1)[0]!;
}
