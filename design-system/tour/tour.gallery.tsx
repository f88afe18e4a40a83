/*
 * Gallery page that shows one tour card pointing at a sample button, with handlers that do
 * nothing.
 */
import { TourBubble, type TourBubbleProps } from "./TourBubble.tsx";

const nothing = () => {};
const step: TourBubbleProps = {
  step: "04 / 15",
  title: "Tap a word",
  body: "No selection needed. The dictionary answers first, the model after it.",
  cta: "Next",
  skipLabel: "Skip tour",
  backLabel: "Back",
  onBack: nothing,
  onNext: nothing,
  onSkip: nothing,
};

/**
 * The key "sample" ties the bubble to the button. The box around both is positioned, so the
 * button's top and right offsets count from it and not from the page.
 */
export default function TourSection() {
  return (
    <div style={{ display: "grid", gap: 24 }}>
      <div style={{ position: "relative", height: 360 }}>
        <button type="button" data-tour-target="sample" style={{ position: "absolute", top: 150, right: 40 }}>
          Donaudampfschifffahrtsgesellschaft
        </button>
        <div className="u-tour-layer">
          <TourBubble {...step} target="sample" side="left" fallback={[{ target: "sample", side: "above" }]} />
        </div>
      </div>
    </div>
  );
}
