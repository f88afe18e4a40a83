import { useEffect } from "react";
import { useDesktopT, useT } from "#core/base/locale/translate.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { BookSpeaker } from "#core/speech/speaker/useBookSpeaker.ts";
import { bakedPercent, goToVoices, noVoiceText } from "#core/speech/speaker/useReaderAudioNotice.ts";
import { Button, type ButtonProps } from "#design/foundations/Button.tsx";
import { Icon } from "#design/foundations/Icon.tsx";
import { Skeleton } from "#design/foundations/Skeleton.tsx";
import { swallow } from "#design/interaction/swallow.ts";
import { useOutsideDismiss } from "#design/interaction/useOutsideDismiss.ts";
import { Meter } from "#design/upload/UploadProgress.tsx";

interface SpeakerProps {
  speaker: BookSpeaker;
}

/** What can be done about the audio of a card's book, below the card. */
export function SpeakerPopover({ speaker }: SpeakerProps) {
  const { open, collapse } = speaker;
  // The popover's own button closes it by itself.
  const ref = useOutsideDismiss(collapse, { open, ignore: '[data-speaker-open] [data-testid="book-speaker"]' });
  const View = viewOf(speaker);
  // Below the last row there may be no room: the shelf moves up, also when another view is higher.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each view has its own height
  useEffect(() => {
    if (open) ref.current?.scrollIntoView({ block: "nearest" });
  }, [open, View, ref]);
  if (!open) return null;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps clicks from the card, which is a link
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div ref={ref} className="speaker-popover" data-testid="speaker-popover" onClick={swallow}>
      <View speaker={speaker} />
    </div>
  );
}

function viewOf({ phase, ready, partial, loading, voices, isVoiceDamaged }: BookSpeaker) {
  if (phase === "generating") return SpeakerGeneratingView;
  if (phase === "paused") return SpeakerPausedView;
  if (phase === "error") return isVoiceDamaged ? SpeakerDamagedVoiceView : SpeakerFailedView;
  if (ready) return SpeakerReadyView;
  if (partial) return SpeakerPartialView;
  return !loading && voices.length === 0 ? SpeakerNoVoiceView : SpeakerGenerateView;
}

function SpeakerGeneratingView({ speaker }: SpeakerProps) {
  const t = useDesktopT();
  const { progress, pause, cancel, collapse } = speaker;
  const { done, total, chapter, sentence } = progress;
  const percent = bakedPercent(speaker);
  return (
    <>
      <p className="speaker-row" data-kind="busy">
        <Icon name="loader" size={14} />
        {t("tts.speaker.generating")}
      </p>
      <p className="speaker-count">{total > 0 ? `${done} / ${total} · ${percent}%` : `${percent}%`}</p>
      <Meter percent={percent} />
      <p className="speaker-chapter">{chapter || t("tts.speaker.preparing")}</p>
      <p className="speaker-sentence">{sentence || t("tts.speaker.preparing")}</p>
      <SpeakerAction testId="speaker-pause" variant="primary" onClick={pause}>
        {t("tts.speaker.pause")}
      </SpeakerAction>
      <SpeakerAction testId="speaker-cancel" onClick={cancel}>
        {t("tts.speaker.cancel")}
      </SpeakerAction>
      <button type="button" className="speaker-text-btn corvane-ia" data-testid="speaker-collapse" onClick={collapse}>
        {t("tts.speaker.collapse")}
      </button>
    </>
  );
}

function SpeakerPausedView({ speaker }: SpeakerProps) {
  const t = useDesktopT();
  const { done, total } = speaker.progress;
  return (
    <>
      <p className="speaker-heading">{t("tts.speaker.paused") + (total > 0 ? ` · ${done} / ${total}` : "")}</p>
      <Meter percent={bakedPercent(speaker)} />
      <SpeakerGenerate speaker={speaker} testId="speaker-resume" variant="primary">
        {t("tts.speaker.resume")}
      </SpeakerGenerate>
      <SpeakerAction testId="speaker-cancel" onClick={speaker.cancel}>
        {t("tts.speaker.cancel")}
      </SpeakerAction>
    </>
  );
}

function SpeakerFailedView({ speaker }: SpeakerProps) {
  const t = useDesktopT();
  const mainT = useT();
  const { generate, selectedVoice, isDiskFull } = speaker;
  return (
    <p className="speaker-row" data-kind="error">
      <Icon name="triangle-alert" size={14} />
      {isDiskFull ? mainT("upload.errors.diskFull") : t("tts.speaker.genFailed")}
      <button
        type="button"
        className="speaker-text-btn corvane-ia"
        data-testid="speaker-retry"
        onClick={() => generate(selectedVoice)}
      >
        {t("tts.speaker.retry")}
      </button>
    </p>
  );
}

function SpeakerReadyView({ speaker }: SpeakerProps) {
  const t = useDesktopT();
  return (
    <>
      <p className="speaker-heading">{t("tts.speaker.ready")}</p>
      <SpeakerGenerate speaker={speaker} testId="speaker-regenerate">
        {t("tts.speaker.regenerate")}
      </SpeakerGenerate>
      <SpeakerDelete speaker={speaker} />
    </>
  );
}

function SpeakerPartialView({ speaker }: SpeakerProps) {
  const t = useDesktopT();
  return (
    <>
      <p className="speaker-heading">{`${t("tts.speaker.partial")} (${speaker.bakedChapters})`}</p>
      <SpeakerGenerate speaker={speaker} testId="speaker-resume" variant="primary">
        {t("tts.speaker.resume")}
      </SpeakerGenerate>
      <SpeakerDelete speaker={speaker} />
    </>
  );
}

function SpeakerNoVoiceView({ speaker }: SpeakerProps) {
  const t = useDesktopT();
  return (
    <>
      <p className="speaker-row" data-kind="novoice">
        {noVoiceText(t, speaker.language)}
      </p>
      <SpeakerToVoices />
    </>
  );
}

function SpeakerDamagedVoiceView() {
  const t = useDesktopT();
  return (
    <>
      <p className="speaker-row" data-kind="error">
        {t("tts.voices.previewFailed")}
      </p>
      <SpeakerToVoices />
    </>
  );
}

function SpeakerToVoices() {
  const t = useDesktopT();
  return (
    <SpeakerAction testId="speaker-voices" variant="primary" onClick={goToVoices}>
      {t("tts.voices.title")}
    </SpeakerAction>
  );
}

function SpeakerGenerateView({ speaker }: SpeakerProps) {
  const t = useDesktopT();
  return (
    <>
      <p className="speaker-heading">{t("tts.speaker.generateHeading")}</p>
      {speaker.loading ? (
        [1, 2, 3].map((line) => <Skeleton key={line} size="meta" />)
      ) : (
        <SpeakerVoiceList speaker={speaker} />
      )}
      <SpeakerGenerate speaker={speaker} testId="speaker-generate" variant="primary">
        {t("tts.speaker.generate")}
      </SpeakerGenerate>
    </>
  );
}

function SpeakerVoiceList({ speaker: { voices, selectedVoice, selectVoice } }: SpeakerProps) {
  return (
    <div className="speaker-voices">
      {voices.map(({ voice_id, name, quality }) => {
        const isSelected = voice_id === selectedVoice;
        return (
          <button
            key={voice_id}
            type="button"
            className="speaker-voice corvane-ia"
            data-testid={`speaker-voice-${voice_id}`}
            data-selected={isSelected}
            data-on={isSelected}
            aria-pressed={isSelected}
            onClick={() => selectVoice(voice_id)}
          >
            <span className="speaker-voice-name">{name}</span>
            <span className="speaker-voice-quality">{quality}</span>
          </button>
        );
      })}
    </div>
  );
}

/** The button that begins making the audio, goes on after a pause or a failure, or makes what is missing. */
function SpeakerGenerate({ speaker, ...button }: SpeakerProps & Omit<SpeakerActionProps, "onClick">) {
  const { generate, selectedVoice } = speaker;
  return <SpeakerAction {...button} disabled={selectedVoice === ""} onClick={() => generate(selectedVoice)} />;
}

function SpeakerDelete({ speaker }: SpeakerProps) {
  const t = useDesktopT();
  const deleteAudio = () =>
    void speaker.deleteAudio().catch((error: unknown) => clientLogger.report.error("[speaker] delete failed", error));
  return (
    <SpeakerAction testId="speaker-delete" tone="danger" onClick={deleteAudio}>
      {t("tts.speaker.deleteAudio")}
    </SpeakerAction>
  );
}

type SpeakerActionProps = Pick<ButtonProps, "variant" | "tone" | "disabled" | "onClick" | "children"> & {
  testId: string;
};

function SpeakerAction({ testId, variant = "outline", ...button }: SpeakerActionProps) {
  return <Button size="sm" block variant={variant} data-testid={testId} {...button} />;
}
