import { useDesktopT } from "#core/base/locale/translate.ts";
import { formatBytes } from "#core/speech/formatBytes.ts";
import { percentOf } from "#core/speech/percentOf.ts";
import type { VoiceRow } from "#core/speech/rows/voiceRows.ts";
import { baseLanguage, type CatalogVoice } from "#core/speech/voices/voiceGroups.ts";
import { actionLabel } from "#design/foundations/actionLabel.ts";
import { Button } from "#design/foundations/Button.tsx";
import { Icon } from "#design/foundations/Icon.tsx";
import { useInFlight } from "./useInFlight.ts";
import type { VoiceLibraryState } from "./useVoiceLibrary.ts";

interface VoiceCardProps {
  voice: CatalogVoice;
  library: VoiceLibraryState;
  /** Called before the voice is removed. */
  onRemove: () => void;
}

export function VoiceCard({ voice, library, onRemove }: VoiceCardProps) {
  const t = useDesktopT();
  const row = library.installed.get(voice.id);
  return (
    <article className="vs-card" data-testid={`voice-card-${voice.id}`}>
      <div className="vs-card-head">
        <h2 className="vs-name">{voice.name}</h2>
        {row && <VoicePreviewButton voice={voice.name} preview={() => library.preview(voice)} />}
      </div>
      <p className="vs-meta">{voiceMetaLine(voice, row)}</p>
      {row && library.damaged.has(voice.id) && (
        <p className="vs-status" data-error="">
          {t("tts.voices.previewFailed")}
        </p>
      )}
      <div className="vs-actions">
        {row ? (
          <InstalledVoiceActions voice={voice} row={row} library={library} onRemove={onRemove} />
        ) : (
          <InstallAction voice={voice} library={library} />
        )}
      </div>
    </article>
  );
}

function voiceMetaLine({ lang, quality, files }: CatalogVoice, row: VoiceRow | undefined): string {
  const bytes = row?.size_bytes ?? files.reduce((sum, { size }) => sum + size, 0);
  return [baseLanguage(lang), quality, formatBytes(bytes)].join(" · ");
}

function InstallAction({ voice, library }: Pick<VoiceCardProps, "voice" | "library">) {
  const t = useDesktopT();
  const progress = library.progress[voice.id];
  if (progress) {
    return (
      <span className="vs-percent" role="status" data-testid="voice-progress">
        {percentOf(progress.done, progress.total)}%
      </span>
    );
  }
  return (
    <Button
      variant="primary"
      size="sm"
      data-testid="voice-install"
      aria-label={actionLabel(t("tts.voices.download"), voice.name)}
      onClick={() => void library.install(voice)}
    >
      {t("tts.voices.download")}
    </Button>
  );
}

interface InstalledVoiceActionsProps extends VoiceCardProps {
  row: VoiceRow;
}

function InstalledVoiceActions({ voice, row, library, onRemove }: InstalledVoiceActionsProps) {
  const t = useDesktopT();
  const { makeDefault, pendingRemove, requestRemove } = library;
  return (
    <>
      {library.damaged.has(row.voice_id) ? (
        // To remove it would cost the audiobooks that it has spoken.
        <InstallAction voice={voice} library={library} />
      ) : (
        <Button
          variant="text"
          size="sm"
          className="vs-default"
          data-testid="voice-default"
          aria-pressed={row.is_default === 1}
          aria-label={actionLabel(t("tts.voices.default"), voice.name)}
          onClick={() => void makeDefault(row.voice_id, row.lang)}
        >
          {t("tts.voices.default")}
        </Button>
      )}
      {pendingRemove === row.voice_id ? (
        <ConfirmVoiceRemoval library={library} onRemove={onRemove} />
      ) : (
        <Button
          variant="outline"
          size="sm"
          tone="danger"
          data-testid="voice-remove"
          aria-label={actionLabel(t("tts.voices.remove"), voice.name)}
          onClick={() => requestRemove(row.voice_id)}
        >
          {t("tts.voices.remove")}
        </Button>
      )}
    </>
  );
}

function ConfirmVoiceRemoval({ library, onRemove }: Pick<VoiceCardProps, "library" | "onRemove">) {
  const t = useDesktopT();
  const removal = useInFlight(() => {
    onRemove();
    return library.confirmRemove();
  }, "remove voice");
  return (
    <>
      <Button variant="outline" size="sm" tone="danger" data-testid="voice-remove-confirm" {...removal}>
        {t("tts.manage.confirm")}
      </Button>
      {library.removeHasAudio && <p className="vs-meta vs-cascade">{t("tts.manage.cascade")}</p>}
    </>
  );
}

/** Lets the voice say something, and is busy until it has spoken. */
function VoicePreviewButton({ voice, preview }: { voice: string; preview: () => Promise<void> }) {
  const t = useDesktopT();
  const { busy, onClick } = useInFlight(preview, "preview voice");
  return (
    <button
      type="button"
      className="vs-preview corvane-ia"
      data-testid="voice-preview"
      title={t("tts.voices.preview")}
      aria-label={actionLabel(t("tts.voices.preview"), voice)}
      aria-busy={busy || undefined}
      onClick={onClick}
    >
      <Icon className="corvane-ia-icon" name={busy ? "loader" : "play"} size={14} />
    </button>
  );
}
