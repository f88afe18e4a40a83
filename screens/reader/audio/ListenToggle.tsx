import { useDesktopT } from "#core/base/locale/translate.ts";
import { useAudiobookPlaybackStore } from "#core/speech/playback/useAudiobookPlaybackStore.ts";
import { Icon } from "#design/foundations/Icon.tsx";
import { flagAttr } from "#design/foundations/markup.ts";
import { useListeningStore } from "./useListeningStore.ts";

const LISTEN_LABELS = { off: "tts.listen", playing: "tts.listenPlaying", paused: "tts.listenPaused" } as const;

/** Opens the player and tells what it does. */
export function ListenToggle() {
  const t = useDesktopT();
  const { listening, toggle } = useListeningStore();
  const isPlaying = useAudiobookPlaybackStore((state) => state.isPlaying);
  const label = t(LISTEN_LABELS[!listening ? "off" : isPlaying ? "playing" : "paused"]);
  return (
    <button
      type="button"
      className="rh-listen corvane-ia"
      data-testid="listen-btn"
      data-on={flagAttr(listening)}
      aria-pressed={listening}
      title={t("tts.listen")}
      onClick={toggle}
    >
      <Icon name="headphones" size={15} />
      <span className="rh-listen-label">{label}</span>
    </button>
  );
}
