import { useUiLocale } from "#core/base/locale/translate.ts";
import { posLabel } from "#core/data/vocabulary/partsOfSpeech.ts";
import type { DueEntry } from "#core/study/review/dueWords.ts";
import { FlashcardBook, FlashcardHead, FlashcardPos } from "#design/review/Flashcard.tsx";

/** Over a card's word: its part of speech and its book. */
export function WordHead({ entry: { posCategory, bookTitle, language } }: { entry: DueEntry }) {
  const locale = useUiLocale();
  return (
    <FlashcardHead>
      {posCategory && <FlashcardPos label={posLabel(posCategory, locale).label} category={posCategory} />}
      {bookTitle && <FlashcardBook lang={language}>{bookTitle}</FlashcardBook>}
    </FlashcardHead>
  );
}
