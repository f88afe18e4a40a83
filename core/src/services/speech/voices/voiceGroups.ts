import type { CatalogVoice } from "#bridge/CorvaneBridge.ts";
import { bookLanguageName } from "#core/base/language/bookLanguages.ts";
import type { VoiceRow } from "../rows/voiceRows.ts";

export type { CatalogVoice };

/** The voices of a language, whatever country they are from. */
export type VoiceGroup = [baseCode: string, voices: CatalogVoice[]];

export function baseLanguage(code: string): string {
  return code.split("_", 1)[0] ?? code;
}

export function groupVoicesByBaseLanguage(voices: readonly CatalogVoice[]): VoiceGroup[] {
  return [...Map.groupBy(voices, ({ lang }) => baseLanguage(lang))].sort(([one], [other]) => one.localeCompare(other));
}

/**
 * Adds the installed voices that the catalog doesn't list, or can't while it is out of reach, so that they can be
 * managed.
 */
export function withInstalledVoices(
  catalog: readonly CatalogVoice[],
  installed: ReadonlyMap<string, VoiceRow>,
): CatalogVoice[] {
  const listed = new Set(catalog.map(({ id }) => id));
  const others = [...installed.values()].filter((row) => !listed.has(row.voice_id));
  return [
    ...catalog,
    ...others.map(({ voice_id, name, lang, lang_name, quality }) => ({
      id: voice_id,
      name,
      lang,
      langName: lang_name,
      quality,
      files: [],
    })),
  ];
}

/** The language whose voices are shown: the picked one, or the first that has an installed voice, or the first. */
export function effectiveVoiceLanguage(
  picked: string,
  groups: readonly VoiceGroup[],
  installed: ReadonlyMap<string, VoiceRow>,
): string {
  const spoken = groups.find(([, voices]) => voices.some(({ id }) => installed.has(id)));
  return picked || (spoken ?? groups[0])?.[0] || "";
}

/** The language's name in English, whatever the language of the UI. */
export function voiceLanguageLabel(code: string): string {
  const base = baseLanguage(code);
  const name = bookLanguageName(base);
  if (name !== base) return name;
  try {
    return new Intl.DisplayNames("en", { type: "language" }).of(base) ?? base;
  } catch {
    // The platform throws for a text that is no language code.
    return base;
  }
}
