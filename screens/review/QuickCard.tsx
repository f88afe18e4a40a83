/*
 * Shows a card that is turned by the user, with the word on its front and the meaning, verb table
 * and quote on its back. Both faces draw on the same prepared word, made once from the slot's
 * entry. Whether the card is turned is kept in the slot and not here, so a flip goes up through
 * `onFlip` and comes back as a prop.
 */
import { useT } from "#core/base/locale/translate.ts";
import { soundVerbTable } from "#core/study/words/readVerbTable.ts";
import { useCompact } from "#design/foundations/sizeClass.ts";
import { useAnnounced } from "#design/interaction/announce.ts";
import {
  Flashcard,
  FlashcardFace,
  FlashcardFrontHint,
  FlashcardMeaning,
  FlashcardQuote,
  FlashcardWordLine,
} from "#design/review/Flashcard.tsx";
import { SpeakButton } from "../reader/words/SpeakButton.tsx";
import { type CardWord, cardWordOf } from "./cardWord.ts";
import { FlashcardVerbTable } from "./FlashcardVerbTable.tsx";
import type { ReviewCardProps } from "./ReviewCardSlot.tsx";
import { WordHead } from "./WordHead.tsx";

/** Shows a word, and on its back what it means. */
export function QuickCard({ slot, onFlip }: ReviewCardProps) {
  const word = cardWordOf(slot.entry);
  // The label follows the visible side: the meaning joins it only after the flip, as a screen
  // reader would otherwise give the answer away.
  return (
    <Flashcard
      label={slot.isFlipped ? `${word.headwordAlone}: ${word.entry.meaning}` : word.shownWord}
      flipped={slot.isFlipped}
      exitDir={slot.exitDir}
      onFlip={onFlip}
      front={<FlashcardFront word={word} />}
      back={<FlashcardBack word={word} />}
    />
  );
}

/**
 * The headword that is spoken may hold more than the word that is shown: a noun shown as "Hund",
 * with its article set apart, is spoken as "der Hund".
 */
function FlashcardFront({ word }: { word: CardWord }) {
  const t = useT();
  const hint = t(useCompact() ? "review.tapToFlip" : "review.clickToFlip");
  return (
    <FlashcardFace
      side="front"
      head={<WordHead entry={word.entry} />}
      hint={<FlashcardFrontHint>{hint}</FlashcardFrontHint>}
    >
      <FlashcardWordLine
        side="front"
        lang={word.entry.language}
        gender={word.article}
        genderCategory={word.gender}
        action={<SpeakButton text={word.headword} language={word.entry.language} surface="review" />}
      >
        {word.shownWord}
      </FlashcardWordLine>
    </FlashcardFace>
  );
}

function FlashcardBack({ word }: { word: CardWord }) {
  const { entry, quote } = word;
  // Belongs to the back, as announcing the meaning from the front would tell the answer before the
  // card is turned.
  useAnnounced(entry.meaning);
  // When this yields no table, the back simply goes without one.
  const verbTable = soundVerbTable(entry.verbTable, entry.language);
  return (
    <FlashcardFace side="back" head={<WordHead entry={entry} />}>
      <FlashcardWordLine side="back" lang={entry.language} gender={word.article} genderCategory={word.gender}>
        {word.headwordAlone}
      </FlashcardWordLine>
      <FlashcardMeaning>{entry.meaning || "—"}</FlashcardMeaning>
      {verbTable && <FlashcardVerbTable table={verbTable} language={entry.language} />}
      {quote && <FlashcardQuote {...quote} lang={entry.language} translation={entry.contextTranslation} />}
    </FlashcardFace>
  );
}
