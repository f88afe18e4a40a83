import { isSameWord } from "#core/base/language/words.ts";
import type { LookupResult } from "#core/reader/readerState.ts";
import { dividedVerb } from "#core/study/words/readVerbTable.ts";
import { WordCardLemma, WordCardWord } from "#design/words/WordCard.tsx";

interface WordHeadwordProps {
  result: LookupResult;
  /** The language of the book. */
  language: string;
}

/** The word as it stands in the text, and the dictionary's form of it where that is another. */
export function WordHeadword({ result: { word, base, verbTable }, language }: WordHeadwordProps) {
  return (
    <>
      <WordCardWord>{word}</WordCardWord>
      {!isSameWord(base, word) && <WordCardLemma>{dividedVerb(base, verbTable, language)}</WordCardLemma>}
    </>
  );
}
