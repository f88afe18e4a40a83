/*
 * Builds the card that is turned during a review, and the pieces its two sides are composed of.
 * `Flashcard` holds no state: the caller owns `flipped`, is told of a click or key press through
 * `onFlip`, and passes the new value back. It picks what to show from `drill`, `front` and `back`,
 * while the face, head, word line, meaning and quote only arrange what they are given.
 */
import type { ReactNode } from "react";
import { cssVars, flagAttr } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";
import { useDeviceForm } from "../foundations/sizeClass.ts";
import { activateOnEnterOrSpace } from "../interaction/activateOnEnterOrSpace.ts";

export interface FlashcardProps {
  /** What is read aloud when the card has the focus. */
  label?: string;
  /**
   * Chooses between `back` and `front`, and has no effect while a `drill` is given.
   */
  flipped: boolean;
  /** The way in which a graded card leaves. */
  exitDir?: "left" | "right" | null;
  /** Left out for a card that is answered in place. */
  onFlip?: () => void;
  front?: ReactNode;
  back?: ReactNode;
  /** Stands in the place of both sides. */
  drill?: ReactNode;
  /**
   * Becomes the CSS variable `--fc-surface` on the card.
   */
  surface?: string;
}

/**
 * `onFlip` switches on the click, the keys, the focus and the group role together. Without it the
 * card takes no focus and `label` isn't used, so a drill's own input stays in charge. A click on a
 * button inside the card bubbles up and flips it too, unless that button stops the event. A
 * `drill` of null counts as none, and the sides show.
 */
export function Flashcard({ label, flipped, exitDir, onFlip, front, back, drill, surface }: FlashcardProps) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the card has buttons of its own, which a button can't hold
    <div
      data-testid="flashcard"
      className="corvane-fc"
      data-paper={usePaper()}
      data-size={useDeviceForm() === "phone" ? "phone" : "desktop"}
      data-exit={exitDir ?? undefined}
      data-once={flagAttr(onFlip)}
      style={cssVars({ "--fc-surface": surface })}
      {...(onFlip && { tabIndex: 0, role: "group", "aria-label": label })}
      onClick={onFlip}
      onKeyDown={onFlip && activateOnEnterOrSpace(onFlip)}
    >
      {drill ?? (flipped ? back : front)}
    </div>
  );
}

interface FlashcardFaceProps {
  side: "front" | "back";
  head: ReactNode;
  /**
   * Comes after the children, as the last thing on the side.
   */
  hint?: ReactNode;
  children: ReactNode;
}

/**
 * Only the front wraps its children in an element. The back returns them bare, so they become
 * siblings of the head, directly inside the card.
 */
export function FlashcardFace({ side, head, hint, children }: FlashcardFaceProps) {
  return (
    <>
      {head}
      {side === "front" ? <div className="corvane-fc-front">{children}</div> : children}
      {hint}
    </>
  );
}

export function FlashcardHead({ children }: { children: ReactNode }) {
  return <div className="corvane-fc-head">{children}</div>;
}

export function FlashcardPos({ label, category }: { label: string; category?: string }) {
  return (
    <span className="corvane-fc-pos" data-pos={category}>
      {label}
    </span>
  );
}

export function FlashcardBook({ lang, children }: { lang?: string; children: ReactNode }) {
  return (
    <span className="corvane-fc-book" lang={lang}>
      {children}
    </span>
  );
}

export function FlashcardFrontHint({ children }: { children: ReactNode }) {
  return <span className="corvane-fc-front-hint">{children}</span>;
}

interface FlashcardWordLineProps {
  side: "front" | "back";
  lang?: string;
  /** The article of the noun. */
  gender?: string | null;
  /**
   * Set as `data-gender` on the article only, so it is without effect when `gender` is empty.
   */
  genderCategory?: string;
  /** The word itself. */
  children: ReactNode;
  /**
   * Stands after the word in the same line, such as a button that reads it aloud.
   */
  action?: ReactNode;
}

/**
 * An article that is null, undefined or empty is left out entirely. The word changes its class
 * with the side, while the article keeps both classes and is marked "small" on the back.
 */
export function FlashcardWordLine({ side, lang, gender, genderCategory, children, action }: FlashcardWordLineProps) {
  return (
    <div className="corvane-fc-word-line" data-baseline="" data-gap="" data-side={side}>
      {gender && (
        <span
          data-testid="flashcard-article"
          lang={lang}
          className="corvane-fc-article corvane-fc-word-back corvane-fc-word"
          data-article={gender}
          data-gender={genderCategory}
          data-size={side === "back" ? "small" : undefined}
        >
          {gender}
        </span>
      )}
      <span className={side === "front" ? "corvane-fc-word" : "corvane-fc-word-back"} lang={lang}>
        {children}
      </span>
      {action}
    </div>
  );
}

export function FlashcardMeaning({ children }: { children: ReactNode }) {
  return (
    <div data-testid="flashcard-meaning" className="corvane-fc-gloss">
      {children}
    </div>
  );
}

interface FlashcardQuoteProps {
  lang?: string;
  /**
   * The three parts are joined without any space between them, so the spaces belong to `before`
   * and `after`: "Die ", "Verwandlung" and " begann." give "Die Verwandlung begann."
   */
  before: string;
  /** The word as it stands in its sentence. */
  hit: string;
  after: string;
  translation?: string | null;
}

export function FlashcardQuote({ lang, before, hit, after, translation }: FlashcardQuoteProps) {
  return (
    <div data-testid="flashcard-quote" className="corvane-fc-quote">
      <span lang={lang}>
        {before}
        <strong data-testid="flashcard-hit" className="corvane-fc-hit">
          {hit}
        </strong>
        {after}
      </span>
      {translation && <p className="corvane-fc-quote-translation">{translation}</p>}
    </div>
  );
}
