import { useEffect, useRef, useState, useSyncExternalStore } from "react";
import { analytics } from "#core/base/analytics/analytics.ts";
import { TourComplete, TourSkip, TourStepView } from "#core/base/analytics/analyticsEvents.ts";
import { useT } from "#core/base/locale/translate.ts";
import { platform } from "#core/base/registry/platform.ts";
import { pushTourEscape } from "#core/home/tour/tourEscape.ts";
import {
  isTourScriptFor,
  isTourWalking,
  resetTourScene,
  subscribeTourScript,
  tourToken,
} from "#core/home/tour/tourScript.ts";
import { currentTourStepKey, readTourState, saveTourState, subscribeTourState } from "#core/home/tour/tourState.ts";
import { type TourStep, tourStepCounter, tourStepsFor } from "#core/home/tour/tourSteps.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { useCompact } from "#design/foundations/sizeClass.ts";
import { TourBubble } from "#design/tour/TourBubble.tsx";
import type { MainKey } from "#locales/catalogs.ts";
import { advanceTour, enterTourStep, jumpToStepRoute, showTourStep } from "./runTour.ts";
import { firstShelfBookId, prefetchTourDemo } from "./starterBook.ts";
import "./tourResets.ts";

/** Leads through the program, over whatever screen it has come to. Shown while a tour is under way. */
export function Tour() {
  const t = useT();
  const mob = useCompact();
  const steps = tourStepsFor(platform.installed);
  const stepKey = useSyncExternalStore(subscribeTourState, currentTourStepKey);
  const isWalking = useSyncExternalStore(subscribeTourScript, isTourWalking);
  const isReady = useResumedTour();
  const index = isReady ? steps.findIndex(({ key }) => key === stepKey) : -1;
  const step = steps[index] ?? null;
  useRunningStep(step, index, isWalking);

  const skip = (how: "button" | "esc") => {
    if (step) analytics.track(TourSkip, { at: step.key, how });
    void advanceTour(null, null);
  };
  useEscape(step !== null, () => skip("esc"));
  if (!step) return null;

  const isLast = index === steps.length - 1;
  const { key, target, side, modal, fallback } = step;
  return (
    <TourBubble
      target={target}
      side={side}
      modal={modal}
      fallback={fallback}
      waiting={isWalking || readTourState().walking === true}
      mob={mob}
      step={tourStepCounter(index, steps.length)}
      title={t(`tour.${key}.title`)}
      body={t(`tour.${key}.body`)}
      cta={t(isLast || key === "begin" ? "tour.finish" : (`tour.${key}.cta` as MainKey))}
      skipLabel={t("tour.skip")}
      backLabel={t("common.back")}
      onSkip={() => skip("button")}
      onBack={() => {
        resetTourScene();
        saveTourState({ at: (steps[index - 1] ?? step).key });
      }}
      onNext={() => {
        if (isLast) analytics.track(TourComplete);
        void advanceTour(step, steps[index + 1] ?? null);
      }}
    />
  );
}

/** True once it is known what the tour has to work with. */
function useResumedTour(): boolean {
  const [isReady, setIsReady] = useState(false);
  useEffect(() => {
    void firstShelfBookId().then((bookId) => {
      prefetchTourDemo(bookId === null, useReaderStore.getState().targetLanguage);
      setIsReady(true);
    });
  }, []);
  return isReady;
}

/** Starts the step, unless its script is what led here. */
function useRunningStep(step: TourStep | null, index: number, isWalking: boolean): void {
  // First to the right screen: a script on its way holds this up.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the step's object may be another one each time
  useEffect(() => {
    if (step) void jumpToStepRoute(step);
  }, [step?.key, isWalking]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a step begins once
  useEffect(() => {
    if (!step) return;
    analytics.track(TourStepView, { step: step.key, index });
    if (isTourScriptFor(step.key)) return;
    void (readTourState().walking ? enterTourStep(step, tourToken(), true) : showTourStep(step));
  }, [step?.key]);
}

function useEscape(isOn: boolean, onEscape: () => void): void {
  const latest = useRef(onEscape);
  latest.current = onEscape;
  useEffect(() => (isOn ? pushTourEscape(() => latest.current()) : undefined), [isOn]);
}
