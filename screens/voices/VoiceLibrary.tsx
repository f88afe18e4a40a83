import { useState } from "react";
import { useDesktopT, useT } from "#core/base/locale/translate.ts";
import { effectiveVoiceLanguage, voiceLanguageLabel } from "#core/speech/voices/voiceGroups.ts";
import { IconDropdown } from "#design/controls/IconDropdown.tsx";
import { ErrorBanner } from "#design/dialogs/ErrorBanner.tsx";
import { SettingsSkeleton } from "#design/settings/SettingsSkeleton.tsx";
import { SectionHeader } from "../settings/SectionHeader.tsx";
import { AudiobookList } from "./AudiobookList.tsx";
import { useVoiceLibrary, type VoiceLibraryState } from "./useVoiceLibrary.ts";
import { VoiceCard } from "./VoiceCard.tsx";
import "./voices.css";

/** Where voices are installed, tried out and removed, with the audiobooks that they speak. */
export function VoiceLibrary({ tourTarget }: { tourTarget: string }) {
  const t = useDesktopT();
  const library = useVoiceLibrary();
  const { loading, error, catalogError } = library;
  return (
    <main className="vs-main" data-testid="voice-library" data-tour-target={tourTarget}>
      <SectionHeader
        eyebrow={t("tts.voices.kicker")}
        title={t("tts.voices.title")}
        description={t("tts.voices.blurb")}
      />
      {catalogError === "tts.voices.loadError" && <CatalogError onRetry={library.loadCatalog} />}
      {catalogError && catalogError !== "tts.voices.loadError" && <p className="vs-status">{t(catalogError)}</p>}
      {error !== null && (
        <p className="vs-status" data-error="" data-testid="voices-error" role="alert">
          {error}
        </p>
      )}
      {loading ? (
        <SettingsSkeleton
          head={false}
          fields={[
            { h: 26, label: "none" },
            { h: 120, label: "none" },
          ]}
        />
      ) : (
        <>
          {library.byLang.length > 0 && <VoicesByLanguage library={library} />}
          <AudiobookList library={library} />
          <VoiceAttribution />
        </>
      )}
    </main>
  );
}

function CatalogError({ onRetry }: { onRetry: () => void }) {
  const t = useT();
  const desktopT = useDesktopT();
  return (
    <ErrorBanner
      className="vs-status"
      message={desktopT("tts.voices.loadError")}
      retryLabel={t("common.retry")}
      onRetry={onRetry}
    />
  );
}

function VoicesByLanguage({ library }: { library: VoiceLibraryState }) {
  const t = useDesktopT();
  const { byLang, installed } = library;
  const [picked, setPicked] = useState("");
  const shown = effectiveVoiceLanguage(picked, byLang, installed);
  const voices = byLang.find(([code]) => code === shown)?.[1];
  return (
    <>
      <div className="vs-language">
        <span className="u-field-label">{t("tts.voices.language")}</span>
        <IconDropdown
          testId="voices-lang-picker"
          icon="languages"
          label={t("tts.voices.language")}
          options={byLang.map(([value]) => ({ value, label: voiceLanguageLabel(value) }))}
          value={shown}
          onChange={setPicked}
        />
      </div>
      {voices ? (
        <div className="vs-grid" data-testid="voice-grid">
          {voices.map((voice) => (
            // The language stays when its last voice goes.
            <VoiceCard key={voice.id} voice={voice} library={library} onRemove={() => setPicked(shown)} />
          ))}
        </div>
      ) : (
        <p className="vs-status">{t("tts.voices.pickLang")}</p>
      )}
    </>
  );
}

/** The page of the project that the voices come from, where the build has one. */
const PIPER_PAGE: string | undefined = import.meta.env.VITE_PIPER_PAGE;

function VoiceAttribution() {
  const t = useDesktopT();
  return (
    <p className="vs-attribution">
      {t("tts.voices.attributionPrefix")}{" "}
      {PIPER_PAGE ? (
        <a className="vs-attribution-link" href={PIPER_PAGE} target="_blank" rel="noopener noreferrer">
          Piper
        </a>
      ) : (
        "Piper"
      )}{" "}
      {t("tts.voices.attributionSuffix")}
    </p>
  );
}
