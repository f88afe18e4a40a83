import { useDesktopT } from "#core/base/locale/translate.ts";
import { type BookSpeaker, speakerState } from "#core/speech/speaker/useBookSpeaker.ts";
import { bakedPercent, noVoiceText } from "#core/speech/speaker/useReaderAudioNotice.ts";
import { iconUrlFor } from "#design/foundations/icons.ts";
import { flagAttr } from "#design/foundations/markup.ts";
import { swallow } from "#design/interaction/swallow.ts";
import { BookCardInfoIcon } from "#design/shelf/BookCardInfo.tsx";
import "./speaker.css";

interface SpeakerProps {
  speaker: BookSpeaker;
}

/** Opens what can be done about the audio of a card's book. */
export function SpeakerButton({ speaker }: SpeakerProps) {
  const t = useDesktopT();
  const { loading, voices, language, bakedChapters, open, toggleOpen } = speaker;
  const hasNoVoice = !loading && voices.length === 0;
  const title = hasNoVoice ? noVoiceText(t, language) : t("tts.speaker.label");
  return (
    <button
      type="button"
      className="book-speaker corvane-ia"
      data-testid="book-speaker"
      data-state={speakerState(speaker)}
      data-baked={bakedChapters}
      data-missing={flagAttr(hasNoVoice)}
      title={title}
      aria-label={title}
      aria-expanded={open}
      onClick={(event) => {
        swallow(event);
        toggleOpen();
      }}
    >
      <BookCardInfoIcon kind="speak" iconUrl={iconUrlFor("volume-2")} />
    </button>
  );
}

/** Shows on the cover how far the audiobook is. */
export function AudiobookBadge({ speaker }: SpeakerProps) {
  const t = useDesktopT();
  const state = speakerState(speaker);
  if (state === "idle" || state === "partial") return null;
  return (
    <span className="audiobook-badge" data-testid="audiobook-badge" data-state={state}>
      {state === "ready" ? t("tts.speaker.badgeReady") : `${bakedPercent(speaker)}%`}
    </span>
  );
}
