import { useState } from "react";
import { useDesktopT, useUiLocale } from "#core/base/locale/translate.ts";
import { formatBytes } from "#core/speech/formatBytes.ts";
import { useAudiobookJobStore } from "#core/speech/generation/useAudiobookJobStore.ts";
import type { AudiobookSummary } from "#core/speech/rows/audiobookRows.ts";
import { Button } from "#design/foundations/Button.tsx";
import { cssVars } from "#design/foundations/markup.ts";
import { audiobookRowView, pauseAudiobook, resumeAudiobook } from "./audiobookRowView.ts";
import { useInFlight } from "./useInFlight.ts";
import type { VoiceLibraryState } from "./useVoiceLibrary.ts";

/** The audiobooks of all books, the newest first. */
export function AudiobookList({ library }: { library: VoiceLibraryState }) {
  const t = useDesktopT();
  const locale = useUiLocale();
  if (library.audiobooks.length === 0) return null;
  return (
    <section>
      <div className="vs-section-head">
        <h2>{t("tts.manage.audiobooks").toLocaleUpperCase(locale)}</h2>
        <span className="vs-section-rule" aria-hidden="true" />
      </div>
      <div className="vs-books">
        {library.audiobooks.map((entry) => (
          <AudiobookCard
            key={[entry.bookId, entry.voiceId, entry.contentHash].join()}
            entry={entry}
            library={library}
          />
        ))}
      </div>
    </section>
  );
}

interface AudiobookCardProps {
  entry: AudiobookSummary;
  library: VoiceLibraryState;
}

function AudiobookCard({ entry, library }: AudiobookCardProps) {
  const t = useDesktopT();
  const job = useAudiobookJobStore(({ jobs }) => jobs[entry.bookId]);
  // The book may be spoken in another voice at the moment.
  const { pct, status, line, action } = audiobookRowView(entry, job?.voiceId === entry.voiceId ? job : undefined, t);
  const voice = library.installed.get(entry.voiceId);
  return (
    <article className="vs-card" data-testid="audiobook-card" data-book-id={entry.bookId}>
      <h3 className="vs-name-sm">{entry.title}</h3>
      <p className="vs-meta">{voice && `${voice.name} · ${voice.quality}`}</p>
      <div className="vs-bar" aria-hidden="true">
        <div className="vs-bar-fill" style={cssVars({ "--vs-bar-pct": `${pct}%` })} />
      </div>
      <p className="vs-status">{status}</p>
      {line && <p className="vs-line">{line}</p>}
      <div className="vs-actions">
        {action === "delete" ? (
          <DeleteAudiobookButton entry={entry} library={library} />
        ) : (
          <Button
            variant="outline"
            size="sm"
            data-testid="audiobook-bake"
            data-once=""
            onClick={() => (action === "pause" ? pauseAudiobook : resumeAudiobook)(entry)}
          >
            {t(action === "pause" ? "tts.speaker.pause" : "tts.speaker.resume")}
          </Button>
        )}
      </div>
    </article>
  );
}

/** Asks once more, and says what it is good for. */
function DeleteAudiobookButton({ entry, library }: AudiobookCardProps) {
  const t = useDesktopT();
  const [asked, setAsked] = useState(false);
  const deletion = useInFlight(() => library.deleteAudiobook(entry).finally(() => setAsked(false)), "delete audiobook");
  if (!asked) {
    return (
      <Button variant="outline" size="sm" data-testid="audiobook-delete" onClick={() => setAsked(true)}>
        {t("tts.manage.delete")}
      </Button>
    );
  }
  return (
    <Button
      variant="outline"
      size="sm"
      tone="danger"
      data-testid="audiobook-delete-confirm"
      data-confirming=""
      {...deletion}
    >
      {`${t("tts.manage.confirm")} · ${t("tts.manage.frees")} ${formatBytes(entry.bytes)}`}
    </Button>
  );
}
