import { useDesktopT } from "#core/base/locale/translate.ts";
import { thisComputerLabelKey } from "#core/home/thisComputer.ts";
import type { BookSpeaker } from "#core/speech/speaker/useBookSpeaker.ts";
import { goToVoices, spokenLanguageLabel } from "#core/speech/speaker/useReaderAudioNotice.ts";
import { Icon } from "#design/foundations/Icon.tsx";
import { Skeleton } from "#design/foundations/Skeleton.tsx";
import { useOutsideDismiss } from "#design/interaction/useOutsideDismiss.ts";
import { DockButton } from "./DockButton.tsx";

/** The book's voice, and the others that could read it. */
export function DockVoicePicker({ speaker }: { speaker: BookSpeaker }) {
  const t = useDesktopT();
  const { open, toggleOpen, collapse } = speaker;
  const ref = useOutsideDismiss(collapse, { open });
  return (
    <div ref={ref} className="corvane-dock-voices">
      <DockButton
        className="corvane-dock-voice"
        data-testid="dock-voice"
        title={t("tts.player.voice")}
        data-open={open}
        aria-expanded={open}
        onClick={toggleOpen}
      >
        <Icon name="audio-lines" size={14} />
        <DockVoiceLabel speaker={speaker} />
        <span aria-hidden="true">▾</span>
      </DockButton>
      {open && <DockVoicePanel speaker={speaker} />}
    </div>
  );
}

function DockVoiceLabel({ speaker: { voices, selectedVoice } }: { speaker: BookSpeaker }) {
  const t = useDesktopT();
  const voice = voices.find((row) => row.voice_id === selectedVoice);
  const place = t(thisComputerLabelKey());
  return (
    <span className="corvane-dock-voice-label">
      <span className="corvane-dock-voice-name">{voice?.name}</span>
      {voice && (
        <span className="corvane-dock-voice-meta">
          {[voice.lang.split("_", 1)[0], voice.quality, place.charAt(0).toLowerCase() + place.slice(1)].join(" · ")}
        </span>
      )}
    </span>
  );
}

function DockVoicePanel({ speaker }: { speaker: BookSpeaker }) {
  const t = useDesktopT();
  const { loading, language, voices, selectedVoice, selectVoice } = speaker;
  return (
    <div className="corvane-dock-panel" data-testid="dock-voice-panel">
      <p className="corvane-dock-panel-head">{t("tts.player.voicesHead", { lang: spokenLanguageLabel(language) })}</p>
      {loading
        ? [1, 2, 3].map((line) => <Skeleton key={line} size="meta" />)
        : voices.map(({ voice_id, name, quality }) => (
            <DockButton
              key={voice_id}
              className="corvane-dock-pick"
              data-testid={`dock-voice-${voice_id}`}
              data-on={voice_id === selectedVoice}
              aria-pressed={voice_id === selectedVoice}
              onClick={() => selectVoice(voice_id)}
            >
              <span>{name}</span>
              <span className="corvane-dock-pick-quality">{quality}</span>
            </DockButton>
          ))}
      <hr className="corvane-dock-rule" />
      <DockButton className="corvane-dock-lib" onClick={goToVoices}>
        {t("tts.player.voiceLibrary")}
      </DockButton>
    </div>
  );
}
