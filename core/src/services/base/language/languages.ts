import { UI_LOCALE_IDS } from "../locale/uiLocales.ts";
import { languageConfig, type ScriptSubset } from "./languageConfig.ts";

export interface LanguageOption {
  id: string;
  displayName: string;
  subsets: ScriptSubset[];
  /** One line in the language, to show a font in. */
  sample: string;
}

/** The languages of the UI come first, in the order of its language pickers. */
export const ALL_LANGS: readonly LanguageOption[] = [
  ...UI_LOCALE_IDS.flatMap((id) => languageConfig.entries.filter((entry) => entry.id === id)),
  ...languageConfig.entries.filter((entry) => !UI_LOCALE_IDS.some((id) => id === entry.id)),
].map(({ id, displayName, subset, previewText }) => ({
  id,
  displayName,
  subsets: subset,
  sample: firstClause(previewText ?? languageConfig.fallbackPreviewText),
}));

const optionsById = new Map(ALL_LANGS.map((option) => [option.id, option]));

export function languageById(id: string): LanguageOption | undefined {
  return optionsById.get(id);
}

export function languageDisplayName(id: string): string {
  return optionsById.get(id)?.displayName ?? id;
}

export function firstClause(text: string): string {
  return text.split(/[,.;:!?—–，、。；：！？]/, 1)[0]!.trim() || text;
}
