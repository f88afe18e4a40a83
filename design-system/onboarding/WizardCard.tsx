/*
 * Frames one step of a wizard: a header with progress dots, a scrolling middle for the caller's
 * content, and a footer with the buttons. The parent owns the step number and changes it in the
 * footer's callbacks. When the number changes, the middle scrolls back to its top. Header and
 * footer are exported as well and can be used without the card.
 */
import { type ReactNode, useLayoutEffect, useRef } from "react";
import { flagAttr, mergeClassNames } from "../foundations/markup.ts";

export interface WizardFooterProps {
  nextLabel?: string;
  onNext?: () => void;
  /**
   * Besides adding the back button, it clears the flag that marks the next button as standing
   * alone.
   */
  canBack?: boolean;
  backLabel?: string;
  onBack?: () => void;
  skipLabel?: string;
  onSkip?: () => void;
  className?: string;
}

/**
 * Takes the footer's props as its own and passes them through, except className, which the card
 * keeps for itself.
 */
export interface WizardCardProps extends WizardFooterProps {
  /** The number of the step, from 1. Beyond the total it stands for the page that follows the last step. */
  step: number;
  /**
   * Left undefined here on purpose of the default, which WizardHeader sets to 3.
   */
  total?: number;
  stepLabel?: string;
  title?: string;
  /**
   * Shown only under a title; without one it is dropped.
   */
  blurb?: string;
  grid?: boolean;
  wide?: boolean;
  testId?: string;
  children?: ReactNode;
}

/** A task in steps: dots above, the step in the middle, the ways on and back below. */
export function WizardCard({
  step,
  total,
  stepLabel,
  title,
  blurb,
  grid,
  wide,
  testId,
  className,
  children,
  ...footer
}: WizardCardProps) {
  // The scrolling element stays mounted from step to step, so its offset would carry over into the
  // next one. The layout effect resets it before the browser paints, which avoids a flash of the
  // old position.
  const scroll = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each step begins at its top
  useLayoutEffect(() => {
    // Newer browsers give a promise here, which would pass for the effect's end.
    void scroll.current?.scrollTo(0, 0);
  }, [step]);

  return (
    <div data-testid="wizard-card" className="onb-stage" data-wide={flagAttr(wide)}>
      <div data-instance={testId} className={mergeClassNames("onb-card", className)}>
        <div className="onb-head">
          <WizardHeader step={step} total={total} label={stepLabel} />
        </div>
        <div ref={scroll} className="onb-scroll">
          <div className="onb-step">
            {title && (
              <div className="onb-heading">
                <div data-testid="wizard-title" className="onb-title">
                  {title}
                </div>
                {blurb && (
                  <div data-testid="wizard-blurb" className="u-body-note">
                    {blurb}
                  </div>
                )}
              </div>
            )}
            <div className="onb-body" data-grid={flagAttr(grid)}>
              {children}
            </div>
          </div>
        </div>
        <div className="onb-foot">
          <WizardFooter {...footer} />
        </div>
      </div>
    </div>
  );
}

export interface WizardHeaderProps {
  step: number;
  total?: number;
  label?: string;
  className?: string;
}

/**
 * The dots use the step capped at the total: with step 4 of 3, current is 3, so dots 1 and 2 are
 * done and dot 3 is current. Note that data-done also covers the current dot, whereas data-state
 * calls only the earlier ones done: at step 2 of 3, data-done is flagged on dots 1 and 2. An empty
 * label falls back to a count such as 2 / 3.
 */
export function WizardHeader({ step, total = 3, label, className }: WizardHeaderProps) {
  const current = Math.min(step, total);
  return (
    <div data-testid="wizard-header" className={mergeClassNames("wiz-header", className)}>
      {Array.from({ length: total }, (_, index) => index + 1).map((number) => (
        <span
          key={number}
          data-testid={`wizard-step-${number}`}
          className="wiz-dot"
          data-state={number < current ? "done" : number === current ? "current" : "todo"}
          data-active={number === current ? "true" : undefined}
          data-current={flagAttr(number === current)}
          data-done={flagAttr(number <= current)}
        />
      ))}
      <span className="wiz-step-label">{label || `${step} / ${total}`}</span>
    </div>
  );
}

/**
 * Next is always there; skip needs a label and back needs canBack. Neither depends on its handler,
 * so a button without one is drawn but does nothing.
 */
export function WizardFooter({
  nextLabel = "Continue",
  onNext,
  canBack,
  backLabel = "Back",
  onBack,
  skipLabel,
  onSkip,
  className,
}: WizardFooterProps) {
  return (
    <div data-testid="wizard-footer" className={mergeClassNames("wiz-footer", className)}>
      {skipLabel && (
        <button type="button" data-testid="wizard-skip" className="wiz-skip corvane-ia" onClick={onSkip}>
          {skipLabel}
        </button>
      )}
      {canBack && (
        <button type="button" data-testid="wizard-back" className="wiz-back corvane-ia" onClick={onBack}>
          {backLabel}
        </button>
      )}
      <button
        type="button"
        data-testid="wizard-next"
        className="wiz-next corvane-ia"
        data-lone={flagAttr(!canBack)}
        data-once=""
        onClick={onNext}
      >
        {nextLabel}
      </button>
    </div>
  );
}
