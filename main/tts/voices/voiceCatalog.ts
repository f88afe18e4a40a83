import type { CatalogVoice } from "#bridge/CorvaneBridge.ts";
import { catalogUrl, voiceRepo } from "./voiceSources.ts";

interface VoiceEntry {
  key: string;
  name: string;
  language: { code: string; name_native: string };
  quality: string;
  num_speakers?: number;
  files: Record<string, { size_bytes: number }>;
}

/** How long the catalog may take. If the network goes away meanwhile, the request would never end. */
const CATALOG_PATIENCE_MS = 30_000;

export async function fetchCatalog(): Promise<CatalogVoice[]> {
  // The engine has no build for it, so that every voice would seem to be damaged.
  if (process.platform === "win32" && process.arch === "arm64") throw new Error("voices: no speech engine here");
  const response = await fetch(catalogUrl(), { signal: AbortSignal.timeout(CATALOG_PATIENCE_MS) });
  if (!response.ok) throw new Error(`catalog fetch failed: ${response.status}`);
  return parseCatalog(await response.json());
}

/**
 * The voices of the catalog that have a single speaker. Of several speakers only the first could be used, and it may be
 * a poor one. A broken entry is left out without harm to the others.
 */
export function parseCatalog(listing: Record<string, unknown>): CatalogVoice[] {
  return Object.values(listing)
    .filter(isVoiceEntry)
    .filter(({ num_speakers = 1 }) => num_speakers === 1)
    .map(({ key, name, language, quality, files }) => ({
      id: key,
      name,
      lang: language.code,
      langName: language.name_native,
      quality,
      files: [
        {
          path: `${key}.onnx`,
          url: `${voiceRepo(key)}/${encodeURIComponent(key)}.onnx`,
          md5: "",
          size: onnxSize(files),
        },
        { path: "tokens.txt", url: `${voiceRepo(key)}/tokens.txt`, md5: "", size: 0 },
      ],
    }));
}

function isVoiceEntry(entry: unknown): entry is VoiceEntry {
  const { key, name, language, quality, files } = (entry ?? {}) as Partial<VoiceEntry>;
  const texts = [key, name, quality, language?.code, language?.name_native];
  return texts.every((text) => typeof text === "string" && text !== "") && typeof files === "object" && files !== null;
}

/** The size of the model in the collection, which is about that of the converted one that is downloaded. */
function onnxSize(files: VoiceEntry["files"]): number {
  const model = Object.entries(files).find(([path]) => path.endsWith(".onnx"));
  return Number(model?.[1]?.size_bytes) || 0;
}
