/*
 * Builds the card for a word out of small parts that the caller nests as children. The parts hold
 * no state and don't know of each other: order and presence are the caller's choice, and each adds
 * the class names and data attributes of its place. WordCard and WordCardActions read the paper
 * from context themselves, so it isn't passed down. WordCardSkeleton stands in for the content and
 * reuses the title row's class and the speak slot.
 */
import type { ComponentPropsWithRef, ReactNode } from "react";
import { flagAttr, mergeClassNames } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";
import { SKELETON_HOST_CLASS, Skeleton } from "../foundations/Skeleton.tsx";
import { useCompactAttr } from "../foundations/sizeClass.ts";

interface PartProps {
  /** The language of the text, where it is another than that of the card. */
  lang?: string;
  children?: ReactNode;
}

export interface WordCardProps extends ComponentPropsWithRef<"div"> {
  /** The word is in the reader's vocabulary. */
  marked?: boolean;
}

/** What the reader learns of a word; the parts below are put together by the screen. */
export function WordCard({ className, marked, children, ...rest }: WordCardProps) {
  // The remaining props go to the inner div, not to the wrapper with the test id. They are spread
  // last, so a data-paper or data-marked from the caller wins over the one set here. className is
  // taken out beforehand and merged, or it would replace "word-card".
  return (
    <div className="u-contents" data-testid="word-card">
      <div
        className={mergeClassNames("word-card", className)}
        data-paper={usePaper()}
        data-marked={flagAttr(marked)}
        {...rest}
      >
        {children}
      </div>
    </div>
  );
}

export function WordCardTitleRow({ children }: PartProps) {
  return (
    <div data-testid="word-card-title-row" className="word-card-head">
      {children}
    </div>
  );
}

export function WordCardArticle({ gender, children }: PartProps & { gender?: string }) {
  return (
    <span className="word-card-article" data-gender={gender}>
      {children}
    </span>
  );
}

export function WordCardWord({ children }: PartProps) {
  return (
    <span data-testid="word-card-word" className="word-card-word">
      {children}
    </span>
  );
}

export function WordCardLemma({ children }: PartProps) {
  return <span className="word-card-lemma">{children}</span>;
}

export function WordCardSpeakSlot({ lang, children }: PartProps) {
  return (
    <div className="word-card-speak" lang={lang}>
      {children}
    </div>
  );
}

export function WordCardPosRow({ lang, children }: PartProps) {
  return (
    <div className="word-card-pos-row" lang={lang}>
      {children}
    </div>
  );
}

export function WordCardPosDot() {
  return <span className="word-card-pos-dot" aria-hidden="true" />;
}

export function WordCardPos({ pos, children }: PartProps & { pos?: string }) {
  return (
    <span className="word-card-pos" data-pos={pos}>
      {children}
    </span>
  );
}

export function WordCardInflection({ children }: PartProps) {
  return <span className="word-card-inflection">{children}</span>;
}

export function WordCardGloss({ lang, children }: PartProps) {
  return (
    <div className="word-card-gloss" lang={lang}>
      {children}
    </div>
  );
}

export function WordCardSource({ children }: PartProps) {
  return (
    <div data-testid="word-popover-source" className="word-card-source">
      {children}
    </div>
  );
}

/** What can be done with the word. */
export function WordCardActions({ lang, children }: PartProps) {
  // The language stands on the outer element, from which the footer and its buttons inherit it.
  return (
    <div data-testid="word-popover-actions" lang={lang}>
      <div
        data-testid="word-card-footer"
        className="word-card-footer"
        data-variant="buttons"
        data-paper={usePaper()}
        data-compact={useCompactAttr()}
      >
        {children}
      </div>
    </div>
  );
}

export function WordCardSkeleton() {
  // The speak slot is rendered without a button, so the head has the same parts as a loaded one.
  // Below it come one "meta" and two "line" placeholders; as "line" occurs twice, the size can't
  // serve as key.
  return (
    <div data-testid="word-card-skeleton" className="word-card-skeleton" aria-busy="true">
      <div className="word-card-head">
        <div className={SKELETON_HOST_CLASS}>
          <Skeleton size="heading" />
        </div>
        <WordCardSpeakSlot />
      </div>
      {(["meta", "line", "line"] as const).map((size, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: placeholders are nothing but their place
        <div key={place} className={SKELETON_HOST_CLASS}>
          <Skeleton size={size} />
        </div>
      ))}
    </div>
  );
}
