import type { DesktopCatalog, DesktopKey, MainCatalog, MainKey } from "#locales/catalogs.ts";
import { loadCatalogs } from "#locales/loadCatalogs.ts";
import { formatTranslation, type TranslationValues } from "./formatTranslation.ts";
import type { UiLocale } from "./uiLocales.ts";

/** The catalogs read so far: that of the current language, and those of languages used earlier in this session. */
export const messages: Partial<Record<UiLocale, MainCatalog>> = {};
export const desktopCatalog: Partial<Record<UiLocale, DesktopCatalog>> = {};

/** Reads the texts of a language; has to finish before the first of them is asked for. */
export async function loadMessages(locale: UiLocale): Promise<void> {
  if (messages[locale]) return;
  const { main, desktop } = await loadCatalogs(locale);
  messages[locale] = main;
  desktopCatalog[locale] = desktop;
}

/** The text of a key. Never falls back to English: a missing key is a mistake of ours and has to show. */
export function resolveStrict(locale: UiLocale, key: string): string {
  let node: unknown = messages[locale];
  if (!node) throw new Error(`Unknown UI locale: ${locale}`);
  for (const segment of key.split(".")) {
    if (typeof node !== "object" || node === null) {
      throw new Error(`Translation key "${key}" missing in locale "${locale}" (failed at "${segment}")`);
    }
    node = Object.hasOwn(node, segment) ? (node as Record<string, unknown>)[segment] : undefined;
  }
  if (typeof node !== "string") throw new Error(`Translation key "${key}" in locale "${locale}" is not a string`);
  return node;
}

/** For code outside screens, with the store's current locale. Screens use `useT`. */
export function tWithMessages(locale: UiLocale, key: MainKey, values?: TranslationValues): string {
  return formatTranslation(locale, resolveStrict(locale, key), values);
}

/** The same as `tWithMessages` for the texts of the desktop catalog. Screens use `useDesktopT`. */
export function tWithDesktopCatalog(locale: UiLocale, key: DesktopKey, values?: TranslationValues): string {
  const text = desktopCatalog[locale]?.[key];
  if (text === undefined) throw new Error(`Desktop translation key "${key}" missing in locale "${locale}"`);
  return formatTranslation(locale, text, values);
}
