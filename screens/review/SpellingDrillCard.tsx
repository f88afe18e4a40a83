import { useT } from "#core/base/locale/translate.ts";
import { UnderlineInput } from "#design/controls/UnderlineInput.tsx";
import { useCompact } from "#design/foundations/sizeClass.ts";
import { Flashcard } from "#design/review/Flashcard.tsx";
import { SpellingStage } from "#design/review/SpellingStage.tsx";
import { cardWordOf } from "./cardWord.ts";
import { ReviewAnswerLines } from "./ReviewAnswerLines.tsx";
import type { ReviewCardProps } from "./ReviewCardSlot.tsx";
import { WordHead } from "./WordHead.tsx";

/** Shows what a word means; the word is to be typed. */
export function SpellingDrillCard({ slot, onAnswer, onCheck }: ReviewCardProps) {
  const t = useT();
  const compact = useCompact();
  const { headword } = cardWordOf(slot.entry);
  return (
    <Flashcard
      flipped={false}
      exitDir={slot.exitDir}
      drill={
        <>
          <WordHead entry={slot.entry} />
          <SpellingStage
            prompt={slot.entry.meaning}
            word={headword}
            typedCount={slot.answer.length}
            showSlots={false}
            compact={compact}
            checkLabel={t("review.checkAnswer")}
            onCheck={onCheck}
            answer={
              slot.drillChecked ? (
                <ReviewAnswerLines answer={slot.answer} expected={headword} language={slot.entry.language} />
              ) : (
                <UnderlineInput
                  value={slot.answer}
                  ariaLabel={slot.entry.meaning}
                  onChange={onAnswer}
                  onEnter={onCheck}
                />
              )
            }
          />
        </>
      }
    />
  );
}
