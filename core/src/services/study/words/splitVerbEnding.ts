/** What an infinitive ends in, the longest first. */
const INFINITIVE_ENDINGS: Readonly<Record<string, readonly string[]>> = {
  fr: ["oir", "er", "ir", "re"],
  de: ["en", "n"],
  es: ["are", "ire", "ere", "ar", "er", "ir"],
  it: ["are", "ire", "ere", "ar", "er", "ir"],
  pt: ["ar", "er", "ir"],
  nl: ["en"],
};

/** "parlons" of "parler" is "parl" and "ons". A form with another stem stays whole. */
export function splitVerbEnding(form: string, infinitive: string, language: string): { stem: string; ending: string } {
  const infinitiveEnding = INFINITIVE_ENDINGS[language]?.find((ending) => infinitive.endsWith(ending));
  const length = infinitive.length - (infinitiveEnding?.length ?? infinitive.length);
  const hasStem = length > 0 && form.toLowerCase().startsWith(infinitive.slice(0, length).toLowerCase());
  return hasStem ? { stem: form.slice(0, length), ending: form.slice(length) } : { stem: form, ending: "" };
}
