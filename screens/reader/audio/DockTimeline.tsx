import type { KeyboardEvent, MouseEvent } from "react";
import { useDesktopT } from "#core/base/locale/translate.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import type { ReaderAudioNotice } from "#core/speech/speaker/useReaderAudioNotice.ts";
import { Icon } from "#design/foundations/Icon.tsx";
import { cssVars } from "#design/foundations/markup.ts";
import { DockButton } from "./DockButton.tsx";
import type { ReaderAudio } from "./useReaderAudio.ts";

/** How far the arrow keys move the voice, as a part of the whole book. */
const SCRUB_KEY_STEPS: Record<string, number> = { ArrowLeft: -0.02, ArrowRight: 0.02 };
/** Where these keys take it. At its very end, the book would be over. */
const SCRUB_KEY_PLACES: Record<string, number> = { Home: 0, End: 0.99 };

interface DockTimelineProps {
  audio: ReaderAudio;
  notice: ReaderAudioNotice;
}

/** The spoken sentence or a notice, and the place in the whole book. */
export function DockTimeline({ audio, notice }: DockTimelineProps) {
  const { text, testId, busy, action, silent } = notice;
  const language = useReaderStore((state) => state.book?.language);
  const scale = silent ? 0 : 1;
  const time = `${formatClock(audio.bookElapsedSec * scale)} / ${formatClock(audio.bookTotalSec * scale)}`;
  const played = Math.round(audio.position * 100 * scale);
  const baked = notice.baked ?? Math.max(0, Math.round(audio.synthesized * 100 * scale) - played);
  return (
    <div className="corvane-dock-mid">
      <div className="corvane-dock-line">
        {busy && <Icon name="loader" size={13} className="corvane-dock-busy" />}
        <span
          className="corvane-dock-sentence"
          data-testid={testId}
          title={text || audio.sentence}
          lang={text ? undefined : language}
          dir="auto"
        >
          {text || audio.sentence}
        </span>
        {action && (
          <DockButton className="corvane-dock-act" data-testid={action.testId} data-once="" onClick={action.onClick}>
            {action.label}
          </DockButton>
        )}
        <span className="corvane-dock-time">{time}</span>
      </div>
      <DockScrubber played={played} baked={baked} time={time} position={audio.position} seek={audio.seekBook} />
    </div>
  );
}

interface DockScrubberProps {
  /** Percent. */
  played: number;
  baked: number;
  /** The place and the length, as they are read. */
  time: string;
  position: number;
  seek: (fraction: number) => void;
}

function DockScrubber({ played, baked, time, position, seek }: DockScrubberProps) {
  const t = useDesktopT();
  const seekToPointer = ({ clientX, currentTarget }: MouseEvent<HTMLElement>) => {
    const { left, width } = currentTarget.getBoundingClientRect();
    seek((clientX - left) / width);
  };
  const seekByKey = (event: KeyboardEvent) => {
    const step = SCRUB_KEY_STEPS[event.key];
    const place = step === undefined ? SCRUB_KEY_PLACES[event.key] : position + step;
    if (place === undefined) return;
    // Without this, the key would turn the page as well.
    event.preventDefault();
    seek(Math.min(Math.max(place, 0), 1));
  };
  return (
    <div
      role="slider"
      tabIndex={0}
      className="corvane-dock-scrub corvane-ia"
      data-testid="dock-scrubber"
      data-interactive=""
      aria-label={t("tts.player.scrubber")}
      aria-valuenow={played}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuetext={time}
      // Whoever pulls the knob leaves the thin line, and means the place above which they let go.
      onPointerDown={({ currentTarget, pointerId }) => currentTarget.setPointerCapture(pointerId)}
      onClick={seekToPointer}
      onKeyDown={seekByKey}
    >
      <div
        className="corvane-dock-track"
        style={cssVars({ "--dock-played": `${played}%`, "--dock-baked": `${baked}%` })}
      >
        <span className="corvane-dock-played" />
        <span className="corvane-dock-baked" />
        <span className="corvane-dock-knob" />
      </div>
    </div>
  );
}

/** The time in minutes, also beyond an hour, and seconds. */
export function formatClock(seconds: number): string {
  const whole = Math.max(0, Math.floor(seconds));
  return [Math.floor(whole / 60), whole % 60].map((part) => String(part).padStart(2, "0")).join(":");
}
