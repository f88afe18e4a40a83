import type { ReactNode } from "react";
import { flagAttr } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";

export interface SpellingStageProps {
  /** What the word means. */
  prompt: string;
  word: string;
  /** How many characters are typed so far. */
  typedCount: number;
  /** Whether there is a place for each letter. */
  showSlots: boolean;
  hint?: string;
  compact?: boolean;
  checkLabel: string;
  onCheck: () => void;
  /** Stands in the place of the letters. */
  answer?: ReactNode;
}

export function SpellingStage({
  prompt,
  word,
  typedCount,
  showSlots,
  hint,
  compact,
  checkLabel,
  onCheck,
  answer,
}: SpellingStageProps) {
  return (
    <>
      <div className="corvane-fc-stage">
        <div className="corvane-fc-prompt">{prompt}</div>
        {answer ?? <SpellingSlots word={word} typedCount={typedCount} showSlots={showSlots} />}
        {hint && <span className="corvane-fc-foot-hint">{hint}</span>}
      </div>
      <button
        type="button"
        className="corvane-fc-check corvane-ia"
        data-compact={flagAttr(compact)}
        data-paper={usePaper()}
        onClick={onCheck}
      >
        {checkLabel}
      </button>
    </>
  );
}

function SpellingSlots({ word, typedCount, showSlots }: Pick<SpellingStageProps, "word" | "typedCount" | "showSlots">) {
  const paper = usePaper();
  if (!showSlots) return <div className="corvane-fc-blank-rule" />;
  return (
    <div className="corvane-fc-slots" data-paper={paper}>
      {[...word].map((letter, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a letter is nothing but its place
        <span key={place} className="corvane-fc-slot" data-typed={place < typedCount}>
          {place < typedCount && letter}
        </span>
      ))}
    </div>
  );
}
