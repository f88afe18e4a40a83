import type { ReactNode } from "react";
import { wordsAround } from "#core/base/language/searchSnippet.ts";
import { useT, useUiLocale } from "#core/base/locale/translate.ts";
import { posLabel } from "#core/data/vocabulary/partsOfSpeech.ts";
import type { LookupResult } from "#core/reader/readerState.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { readNoun } from "#core/study/words/nouns.ts";
import {
  WordCard,
  WordCardArticle,
  WordCardGloss,
  WordCardInflection,
  WordCardPos,
  WordCardPosDot,
  WordCardPosRow,
  WordCardSource,
  WordCardSpeakSlot,
  WordCardTitleRow,
  WordCardWord,
} from "#design/words/WordCard.tsx";
import { SpeakButton } from "./SpeakButton.tsx";
import { WordHeadword } from "./WordHeadword.tsx";

interface WordCardBodyProps {
  result: LookupResult;
  /** The language of the book. */
  language: string;
  marked: boolean;
  /** Stands between the meaning and the sentence. */
  children?: ReactNode;
}

export function WordCardBody({ result, language, marked, children }: WordCardBodyProps) {
  const t = useT();
  const locale = useUiLocale();
  const { word, base, posCategory, meaning, nounInfo, sourceSentence } = result;
  const noun = readNoun(base, result, language);
  const plural = nounInfo?.plural;
  return (
    <WordCard marked={marked}>
      <WordCardTitleRow>
        {noun ? (
          <>
            <WordCardArticle gender={noun.gender}>{noun.article}</WordCardArticle>
            <WordCardWord>{noun.noun}</WordCardWord>
          </>
        ) : (
          <WordHeadword result={result} language={language} />
        )}
        <WordCardSpeakSlot lang={locale}>
          <SpeakButton text={word} language={language} surface="word-card" />
        </WordCardSpeakSlot>
      </WordCardTitleRow>
      <WordCardPosRow lang={locale}>
        <WordCardPosDot />
        <WordCardPos pos={posCategory}>{posLabel(posCategory, locale).label}</WordCardPos>
        {noun?.genderMark && <WordCardInflection>{noun.genderMark}</WordCardInflection>}
        {plural && <WordCardInflection>{t("review.pluralLabel", { form: plural })}</WordCardInflection>}
      </WordCardPosRow>
      <WordCardGloss lang={useReaderStore((state) => state.targetLanguage)}>{meaning}</WordCardGloss>
      {children}
      {sourceSentence && <WordCardSource>{Object.values(wordsAround(sourceSentence, word)).join("")}</WordCardSource>}
    </WordCard>
  );
}
