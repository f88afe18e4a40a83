import { useRef } from "react";
import { useUiLocale } from "#core/base/locale/translate.ts";
import { type PosCategory, posBadge, posLabel } from "#core/data/vocabulary/partsOfSpeech.ts";
import { usePaper } from "#design/foundations/PaperContext.ts";
import { PosToken } from "#design/words/PosToken.tsx";

interface PosHighlightTokenProps {
  word: string;
  posCategory: string;
  /** Is given the word and its box in the window. */
  onClick: (word: string, place: DOMRect) => void;
}

/** A word of an analysed sentence, in the colour of its part of speech. */
export function PosHighlightToken({ word, posCategory, onClick }: PosHighlightTokenProps) {
  const ref = useRef<HTMLSpanElement>(null);
  const names = posLabel(posCategory as PosCategory, useUiLocale());
  return (
    <span ref={ref} data-testid="poshighlight">
      <PosToken
        word={word}
        tone={isPunctuationOnly(word) ? "punctuation" : "active"}
        category={posCategory}
        badge={posBadge(names)}
        title={`${names.label} (${names.abbreviation})`}
        paper={usePaper()}
        onClick={() => ref.current && onClick(word, ref.current.getBoundingClientRect())}
      />
    </span>
  );
}

export function isPunctuationOnly(text: string): boolean {
  return /^[\p{P}\s]+$/u.test(text);
}
