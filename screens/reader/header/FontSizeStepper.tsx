import { useT } from "#core/base/locale/translate.ts";
import { StepTrack } from "#design/controls/StepTrack.tsx";
import { FONT_SLIDER_MAX, FONT_SLIDER_MIN } from "#design/foundations/appearance.ts";
import { iconUrlFor } from "#design/foundations/icons.ts";
import { flagAttr } from "#design/foundations/markup.ts";
import { RoundIconButton } from "#design/foundations/RoundIconButton.tsx";
import { useCompactAttr } from "#design/foundations/sizeClass.ts";

interface FontSizeStepperProps {
  fontSize: number;
  onChange: (size: number) => void;
  size?: "tap" | "touch";
  /** Makes the stepper as wide as there is room. */
  stretch?: boolean;
}

export function FontSizeStepper({ fontSize, onChange, size = "tap", stretch }: FontSizeStepperProps) {
  const label = useT()("sidebar.font");
  return (
    <div
      data-testid="reader-header-parts"
      data-instance="font-size-slider"
      className="rhp-wrap"
      data-part="font"
      data-compact={useCompactAttr()}
    >
      <RoundIconButton
        iconUrl={iconUrlFor("minus")}
        size={size}
        ariaLabel={`${label} −`}
        testId="font-slider-decrease"
        onClick={() => onChange(Math.max(FONT_SLIDER_MIN, fontSize - 1))}
      />
      <div className="rhp-track" data-stretch={flagAttr(stretch)}>
        <StepTrack
          testId="font-size-range"
          min={FONT_SLIDER_MIN}
          max={FONT_SLIDER_MAX}
          value={fontSize}
          onBump={() => onChange(fontSize >= FONT_SLIDER_MAX ? FONT_SLIDER_MIN : fontSize + 1)}
        />
      </div>
      <RoundIconButton
        iconUrl={iconUrlFor("plus")}
        size={size}
        ariaLabel={`${label} +`}
        testId="font-slider-increase"
        onClick={() => onChange(Math.min(FONT_SLIDER_MAX, fontSize + 1))}
      />
    </div>
  );
}
