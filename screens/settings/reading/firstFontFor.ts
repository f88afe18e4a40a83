import { languageById } from "#core/base/language/languages.ts";
import { defaultFontId, findFont, fontsForSubsets } from "#core/base/registry/fontLookup.ts";

/** What a language begins with when it gets a font of its own: the usual one, if that has its characters. */
export function firstFontFor(language: string): string {
  const usual = defaultFontId();
  const script = languageById(language)?.subsets[0];
  if (!script || findFont(usual)?.subsets.includes(script)) return usual;
  return fontsForSubsets([script])[0]?.id ?? usual;
}
