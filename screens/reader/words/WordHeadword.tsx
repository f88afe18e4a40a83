import { WordCardLemma, WordCardWord } from "#design/words/WordCard.tsx";

const SEPARABLE_PREFIXES = [
  "ab",
  "an",
  "auf",
  "aus",
  "bei",
  "ein",
  "mit",
  "nach",
  "vor",
  "zu",
  "weg",
  "hin",
  "her",
  "um",
  "fest",
  "los",
  "statt",
  "teil",
];

interface WordHeadwordProps {
  word: string;
  base: string;
  language: string;
  posCategory: string;
}

/** The word as it stands in the text, and the dictionary's form of it where that is another. */
export function WordHeadword({ word, base, language, posCategory }: WordHeadwordProps) {
  const isGermanVerb = posCategory === "verb" && (language === "de" || language === "German");
  return (
    <>
      <WordCardWord>{word}</WordCardWord>
      {base !== word && <WordCardLemma>{isGermanVerb ? separableVerb(base) : base}</WordCardLemma>}
    </>
  );
}

/** "auf·stehen": the prefix stands alone in "er steht auf". */
function separableVerb(base: string): string {
  const verb = base.toLowerCase();
  const prefix = SEPARABLE_PREFIXES.find((start) => verb.startsWith(start) && verb.length > start.length);
  return prefix ? `${base.slice(0, prefix.length)}·${base.slice(prefix.length)}` : base;
}
