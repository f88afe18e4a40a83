/*
 * Draws a step of a guided tour: a shield over the page, a light around the target, a card with
 * the text and buttons, and an exit button. useTourSpot measures the card and looks for the target
 * or a fallback; from the spot it returns come the light and, through place, the card's position.
 * Positions reach the style sheet as custom properties. The light's last place is kept outside the
 * component, so it outlasts a single bubble and can be drawn again while the page is being got
 * ready.
 */
import { type ReactNode, type Ref, useEffect, useId, useRef } from "react";
import { Button } from "../foundations/Button.tsx";
import { Icon } from "../foundations/Icon.tsx";
import { cssVars, flagAttr } from "../foundations/markup.ts";
import { type Paper, usePaperOr } from "../foundations/PaperContext.ts";
import { useDelayedValue } from "../interaction/useDelayedValue.ts";
import {
  CARD_HEIGHT,
  placeTourBubble,
  type Spot,
  spotlightBox,
  type TourPlacement,
  type TourSide,
} from "./placeTourBubble.ts";
import { type TourTarget, useTourSpot } from "./useTourSpot.ts";

/**
 * How long a miss is held back. While it is pending the card counts as unplaced.
 */
const TOUR_MISS_DELAY_MS = 1500;
/**
 * Distance in px from the top for a phone card that doesn't go to the bottom.
 */
const PHONE_TOP = 50;
const PHONE_SAFE_BOTTOM = 15;

export interface TourBubbleProps {
  /** The `data-tour-target` to point at, and what to point at while that isn't there. */
  target?: string;
  /**
   * Goes with target, "left" if not given. A fallback brings its own side, which wins once that
   * fallback is chosen.
   */
  side?: TourSide;
  modal?: boolean;
  fallback?: readonly TourTarget[];
  /** False draws no light around the target. */
  spotlight?: boolean;
  /** The page is being got ready: the card hides and the page stays dim. */
  waiting?: boolean;
  /** Uses the phone layout. */
  mob?: boolean;
  /** Room kept free below the card in the phone layout, in px. */
  safeBottom?: number;
  paper?: Paper;
  /** The number of the step, such as "01 / 15". */
  step?: string;
  /**
   * Names the dialog too, and a change of it moves the focus to the next button again.
   */
  title?: string;
  body?: string;
  cta?: string;
  skipLabel?: string;
  backLabel?: string;
  onNext?: () => void;
  onBack?: () => void;
  onSkip?: () => void;
}

/** What the light last fell on. Only one bubble exists at a time, and the next one begins where it ended. */
let lastHole: Spot | "full" | null = null;

/** One step of the tour: the page behind it can't be pressed, what it talks about lies in the light. */
export function TourBubble(props: TourBubbleProps) {
  const { target, side = "left", modal, fallback = [], spotlight = true, waiting, mob } = props;
  const paper = usePaperOr(props.paper);
  const card = useRef<HTMLDivElement>(null);
  // Without a target the list is empty and the fallbacks aren't used either. Such a step shows its
  // card without waiting for a spot.
  const candidates = target === undefined ? [] : [{ target, side, modal }, ...fallback];
  const { spot, cardHeight, isBlind, chosen, miss } = useTourSpot(card, candidates);
  const note = useDelayedValue(miss, TOUR_MISS_DELAY_MS);
  // The chosen candidate decides even if it leaves modal undefined: the prop counts only while
  // nothing is chosen.
  const isModal = chosen ? chosen.modal : modal;

  const hasHole = spot !== null && !isBlind && !isModal && spotlight;
  // Remembers a spot only if it covers at least half of its frame. In a frame of 1000 by 800, one
  // of 200 by 100 (20000 against 400000) becomes "full", while one of 900 by 600 is kept as it is.
  // Waiting must not write here, or it would lose the light that it has to go on showing.
  if (!waiting) lastHole = !hasHole ? null : spot.w * spot.h < (spot.fw * spot.fh) / 2 ? "full" : spot;
  // While waiting, a remembered spot is drawn again. "full" gives no hole here, but a light
  // without measures in the markup below.
  const hole = waiting ? (lastHole === "full" ? null : lastHole) : hasHole ? spot : null;
  const placement = place(spot, chosen?.side ?? side, cardHeight, mob, props.safeBottom);
  // The resolved paper, side and modal come after the spread props, so that they win over the raw
  // ones. In the phone layout the card has its own skip button and takes over the test id, which
  // keeps it on one element.
  return (
    <div className="u-contents" data-testid="tour-bubble">
      <span className="tour-shield" data-testid="tour-shield" />
      {hole && <Spotlight spot={hole} />}
      {waiting && lastHole === "full" && <span className="tour-spot" data-waiting="" />}
      <TourFrame
        {...props}
        paper={paper}
        ref={card}
        placement={placement}
        side={chosen?.side ?? side}
        modal={isModal}
        isUnplaced={waiting || note.pending || (candidates.length > 0 && spot === null)}
        miss={import.meta.env.DEV ? note.value : null}
      />
      <button
        type="button"
        className="tour-exit corvane-ia"
        data-testid={mob ? undefined : "tour-skip"}
        data-mob={flagAttr(mob)}
        data-paper={paper}
        onClick={props.onSkip}
      >
        {props.skipLabel}
      </button>
    </div>
  );
}

function place(
  spot: Spot | null,
  side: TourSide,
  cardHeight = CARD_HEIGHT,
  mob: boolean | undefined,
  safeBottom = PHONE_SAFE_BOTTOM,
): TourPlacement {
  // Nothing to place against: since fits is false, the arrow gets no side.
  if (!spot) return { x: 0, t: 0, fits: false };
  if (!mob) return placeTourBubble(spot, side, cardHeight);
  // How much of the spot's height a card at this top would cover; below zero it is the gap between
  // them.
  const hiddenFrom = (top: number) => Math.min(spot.t + spot.h, top + cardHeight) - Math.max(spot.t, top);
  // With a frame 800 high, a card of 200, 15 kept free and a spot from 500 to 600, the card covers
  // 15 at the bottom and -250 at the top, so it goes to the top. A tie goes there too.
  const isBetterBelow = hiddenFrom(spot.fh - safeBottom - cardHeight) < hiddenFrom(PHONE_TOP);
  return { x: 0, fits: false, ...(isBetterBelow ? { b: safeBottom } : { t: PHONE_TOP }) };
}

function Spotlight({ spot }: { spot: Spot }) {
  const { left, top, width, height } = spotlightBox(spot);
  const style = cssVars({
    "--spot-l": `${left}px`,
    "--spot-t": `${top}px`,
    "--spot-w": `${width}px`,
    "--spot-h": `${height}px`,
  });
  return <span className="tour-spot" data-testid="tour-spot" style={style} />;
}

interface TourFrameProps extends TourBubbleProps {
  ref: Ref<HTMLDivElement>;
  placement: TourPlacement;
  isUnplaced: boolean;
  miss: ReactNode;
}

function TourFrame(props: TourFrameProps) {
  const { placement, side = "left", isUnplaced, miss, modal, mob, paper } = props;
  // A side that isn't given becomes "auto", so a card held by its bottom isn't also held by its
  // top.
  const px = (value: number | undefined) => (value === undefined ? "auto" : `${Math.round(value)}px`);
  const bodyId = useId();
  const next = useRef<HTMLButtonElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each step
  useEffect(() => {
    // A field in which the tour types shows what the step is about.
    if (isUnplaced || document.activeElement?.matches("input, textarea")) return;
    // Scrolling to the button could move the page under a light that has been measured already. An
    // unplaced card is passed over above, and the effect runs again once it has its place.
    next.current?.focus({ preventScroll: true });
  }, [isUnplaced, props.title]);
  // t and mid share one custom property, and data-mid tells the style sheet which of them it
  // holds.
  return (
    <div
      ref={props.ref}
      role="dialog"
      aria-label={props.title}
      aria-describedby={bodyId}
      data-testid="tour-frame"
      className="tour-bubble"
      data-mob={flagAttr(mob)}
      data-modal={flagAttr(modal)}
      data-mid={flagAttr(placement.mid !== undefined)}
      data-unplaced={flagAttr(isUnplaced)}
      data-paper={paper}
      style={cssVars({
        "--tour-l": px(placement.x),
        "--tour-t": px(placement.t ?? placement.mid),
        "--tour-b": px(placement.b),
      })}
    >
      <span className="tour-arrow" data-side={placement.fits ? (placement.side ?? side) : undefined} />
      <div>
        <span className="tour-step" data-testid="tour-step">
          {props.step}
        </span>
        <h2 className="tour-title" data-testid="tour-title">
          {props.title}
        </h2>
      </div>
      <p id={bodyId} className="tour-body">
        {props.body}
      </p>
      {miss && (
        <p className="tour-miss" data-testid="tour-miss">
          {miss}
        </p>
      )}
      <div className="tour-actions">
        <button
          type="button"
          className="tour-back corvane-ia"
          aria-label={props.backLabel}
          title={props.backLabel}
          onClick={props.onBack}
        >
          <Icon name="arrow-left" size={14} />
        </button>
        {mob && (
          <button type="button" className="tour-skip corvane-ia" data-testid="tour-skip" onClick={props.onSkip}>
            {props.skipLabel}
          </button>
        )}
        <span className="tour-spacer" />
        <Button variant="ink" size="sm" ref={next} data-testid="tour-next" onClick={props.onNext}>
          {props.cta}
        </Button>
      </div>
    </div>
  );
}
