import { useCallback, useEffect, useMemo, useState } from "react";

import { previewSampleFor, useDesktopT, useT } from "#core/base/locale/translate.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { messageOf } from "#core/base/logging/messageOf.ts";
import { isDiskFull } from "#core/base/storage/isDiskFull.ts";
import { requireTtsBridge } from "#core/speech/requireTtsBridge.ts";
import { listInstalledVoices, setDefaultVoice, type VoiceRow } from "#core/speech/rows/voiceRows.ts";
import { useDamagedVoicesStore } from "#core/speech/useDamagedVoicesStore.ts";
import { previewPiperVoice } from "#core/speech/voices/previewVoice.ts";
import { useVoiceInstallStore } from "#core/speech/voices/useVoiceInstallStore.ts";
import { type CatalogVoice, groupVoicesByBaseLanguage, withInstalledVoices } from "#core/speech/voices/voiceGroups.ts";
import { useLoaded } from "../common/useLoaded.ts";
import { useAudiobookManager } from "./useAudiobookManager.ts";

export type VoiceLibraryState = ReturnType<typeof useVoiceLibrary>;

/** The voices that there are for this computer, and what can be done with them. */
export function useVoiceLibrary() {
  const t = useDesktopT();
  const mainT = useT();
  const [catalog, setCatalog] = useState<CatalogVoice[]>([]);
  const [loading, setLoading] = useState(true);
  const [catalogError, setCatalogError] = useState<CatalogError | null>(null);
  const [error, setError] = useState<string | null>(null);
  const progress = useVoiceInstallStore((state) => state.progress);
  // Read anew whenever one has arrived.
  const arriving = Object.keys(progress).length;
  const { answer: installed, retry: reloadInstalled } = useLoaded("[voices] load", readInstalledVoices, arriving);
  const damaged = useDamagedVoicesStore((state) => state.damaged);

  const loadCatalog = useCallback(async () => {
    try {
      setCatalog(await requireTtsBridge().listCatalog());
      setCatalogError(null);
    } catch (error) {
      clientLogger.warn("[voices] no catalog", { err: messageOf(error) });
      setCatalogError(catalogErrorOf(messageOf(error)));
    }
    setLoading(false);
  }, []);
  useEffect(() => void loadCatalog(), [loadCatalog]);

  return {
    loading: loading || installed === undefined,
    byLang: useMemo(
      () => groupVoicesByBaseLanguage(withInstalledVoices(catalog, installed ?? NO_VOICES)),
      [catalog, installed],
    ),
    installed: installed ?? NO_VOICES,
    progress,
    damaged,
    /** Why there is no catalog, as a text of the interface. */
    catalogError,
    loadCatalog,
    /** Why the last thing that was tried has failed. */
    error,
    async install(voice: CatalogVoice) {
      setError(null);
      try {
        await useVoiceInstallStore.getState().install(voice);
      } catch (error) {
        if (isDiskFull(error)) {
          setError(mainT("upload.errors.diskFull"));
          return;
        }
        const reason = messageOf(error).replace(/^download failed: /, "") || t("tts.voices.verificationFailed");
        setError(`${t("tts.voices.downloadFailed")} ${reason}`);
      }
    },
    async makeDefault(voiceId: string, lang: string) {
      setError(null);
      try {
        await setDefaultVoice(voiceId, lang);
        reloadInstalled();
      } catch (error) {
        clientLogger.report.error("[voices] default voice not saved", error, { voiceId });
        setError(mainT("settings.book.saveError"));
      }
    },
    async preview({ id, lang }: CatalogVoice) {
      setError(null);
      try {
        await previewPiperVoice(id, previewSampleFor(lang));
      } catch (error) {
        clientLogger.report.error("[voices] preview failed", error, { voiceId: id });
        setError(t("tts.voices.previewFailed"));
        await useDamagedVoicesStore.getState().check(id);
      }
    },
    ...useAudiobookManager(reloadInstalled),
  };
}

type CatalogError = "tts.voices.loadError" | "tts.voices.noSource" | "tts.voices.noEngine";

function catalogErrorOf(message: string): CatalogError {
  if (message.includes("no voice mirror")) return "tts.voices.noSource";
  if (message.includes("no speech engine")) return "tts.voices.noEngine";
  return "tts.voices.loadError";
}

const NO_VOICES: ReadonlyMap<string, VoiceRow> = new Map();

async function readInstalledVoices(): Promise<ReadonlyMap<string, VoiceRow>> {
  return new Map((await listInstalledVoices()).map((row) => [row.voice_id, row]));
}
