/** By path from the pack's folder. */
export type OcrManifest = Record<string, OcrManifestEntry>;

export interface OcrManifestEntry {
  /** In lower-case hexadecimal digits. */
  sha256: string;
  size: number;
  /** Stored once by content beside all versions of the pack, in a file named by its digest. */
  blob?: true;
}

export const MANIFEST = "manifest.json";
export const BLOB_FOLDER = "../blob/";
export const WORKER_SCRIPT = "worker/paddleWorker.js";
/** A list of the languages whose letters the pack's dictionaries hold. */
export const LANGUAGES_FILE = "languages.json";
/** The words of languages, as far as they are known, in a file for each: "en.txt". */
export const WORDS_FOLDER = "words";
