interface JoinedWords {
  /** Examples of a short word that is written together with the next one. */
  elisions?: string;
  /** Examples of two words in one; `expansion` is what the first example is short for. */
  contractions: string;
  expansion: string;
}

const JOINED_WORDS: Readonly<Record<string, JoinedWords>> = {
  fr: { elisions: '"l\'eau", "d\'un", "j\'ai"', contractions: '"aux", "au", "du", "des"', expansion: "à les" },
  it: { elisions: '"l\'arte", "dell\'anno", "c\'è"', contractions: '"del", "alla", "nei"', expansion: "di il" },
  es: { contractions: '"del", "al"', expansion: "de el" },
  pt: { contractions: '"do", "na", "pelo", "àquele"', expansion: "de o" },
};

/** Verbs of which a part stands elsewhere in the sentence. */
const DIVIDED_VERBS: Readonly<Record<string, string>> = {
  de: '"fällt … zusammen" is "zusammenfallen"',
  nl: '"belt … op" is "opbellen"',
};

/** A line for the prompt: what the dictionary form of such a verb is. */
export function dividedVerbRule(language: string): string[] {
  const example = DIVIDED_VERBS[language];
  return example ? [`The "base" of ${example}.`] : [];
}

/** Lines for the prompt: how the dictionary explains joined words. */
export function joinedWordRules(language: string, target: string): string[] {
  const joined = JOINED_WORDS[language];
  if (!joined) return dividedVerbRule(language);
  const { elisions, contractions, expansion } = joined;
  return [
    ...(elisions
      ? [
          `Elisions (${elisions}): every field but "word" is that of the main word alone, and "base" its dictionary form.`,
        ]
      : []),
    `Contractions (${contractions}): "base" is the expansion ("${expansion}"), "meaning" explains the contraction in ${target}.`,
  ];
}

/** A line for the prompt: how joined words count where a sentence is taken apart. */
export function joinedTokenRule(language: string): string {
  const joined = JOINED_WORDS[language];
  if (!joined) return "";
  const { elisions, contractions } = joined;
  return `\n${elisions ? `Elisions (${elisions}) stay ONE token. ` : ""}Contractions (${contractions}) are single tokens.`;
}
