/*
 * Shows the speech settings: an optional voice slot on top, a speed slider, the default voice of
 * each language and a button that leads to the voices. It is fully controlled, so the slider moves
 * for good only when the owner feeds the number from `onSpeedChange` back in as `speed`.
 */
import type { ReactNode } from "react";
import { RangeSlider } from "../controls/RangeSlider.tsx";
import { Button } from "../foundations/Button.tsx";
import { mergeClassNames } from "../foundations/markup.ts";

export interface VoiceDefaultsProps {
  /**
   * Used twice, as the visible label and as the accessible name of the slider.
   */
  speedLabel: string;
  /** In per cent of the normal rate. */
  speed: number;
  /**
   * The slider is set up for 50 to 200, that is from half to double the normal rate.
   */
  onSpeedChange: (speed: number) => void;
  /**
   * Formatted by the caller, who has to derive it from the same `speed` or the text and the slider
   * will disagree.
   */
  speedReadout: string;
  defaultVoiceLabel: string;
  /**
   * Each `lang` may appear once, because it is the key of its row.
   */
  voiceDefaults: { lang: string; voice: string; size: string }[];
  /** Shown in the place of an empty list. */
  emptyText: string;
  manageLabel: string;
  onGoVoices: () => void;
  className?: string;
  voice?: ReactNode;
}

export function VoiceDefaults({
  speedLabel,
  speed,
  onSpeedChange,
  speedReadout,
  defaultVoiceLabel,
  voiceDefaults,
  emptyText,
  manageLabel,
  onGoVoices,
  className,
  voice,
}: VoiceDefaultsProps) {
  return (
    <div data-testid="voice-defaults" className={mergeClassNames("voice-defaults", className)}>
      {voice}
      <div data-testid="tts-speed-field" data-align="center" className="voice-defaults-speed">
        <span className="u-field-label">{speedLabel}</span>
        <RangeSlider
          testId="tts-speed-range"
          ariaLabel={speedLabel}
          min={50}
          max={200}
          value={speed}
          onChange={onSpeedChange}
          readout={speedReadout}
        />
      </div>
      <hr className="voice-defaults-rule" />
      <p className="u-field-label">{defaultVoiceLabel}</p>
      {voiceDefaults.length === 0 ? (
        <p className="voice-defaults-empty">{emptyText}</p>
      ) : (
        <ul data-testid="tts-default-voices" className="voice-defaults-list">
          {voiceDefaults.map((row) => (
            <li key={row.lang} className="voice-defaults-row">
              <span>{row.lang}</span>
              <span className="voice-defaults-voice">{row.voice}</span>
              <span className="voice-defaults-size">{row.size}</span>
            </li>
          ))}
        </ul>
      )}
      <Button variant="outline" size="sm" data-testid="voices-manage-link" onClick={onGoVoices}>
        {manageLabel}
      </Button>
    </div>
  );
}
