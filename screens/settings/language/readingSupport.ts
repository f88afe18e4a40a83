import { languageById } from "#core/base/language/languages.ts";

const READING_SUPPORT_ORDER = ["en", "zh", "zh-HK", "ja", "ko", "de", "fr", "es", "pt", "nl", "it", "ru"];
const PARTIAL_SUPPORT_LANGS = ["zh", "zh-HK", "ja", "ko", "ru"];

const FULL = { support: "Lookup · Analysis · Coloring", badge: "Full", tone: "full" } as const;
const PARTIAL = { support: "Lookup · Coloring", badge: "Partial", tone: "partial" } as const;

/** What the reader can do with books in each language. */
export const READING_SUPPORT = READING_SUPPORT_ORDER.map((id) => {
  const language = languageById(id);
  if (!language) throw new Error(`readingSupport: the language table has no "${id}"`);
  return { id, name: language.displayName, ...(PARTIAL_SUPPORT_LANGS.includes(id) ? PARTIAL : FULL) };
});
