/** The files of the pack, by path from its folder. */
export type OcrManifest = Record<string, OcrManifestEntry>;

export interface OcrManifestEntry {
  /** The digest of the file, in lower-case hexadecimal digits. */
  sha256: string;
  size: number;
  /** The file is stored once beside all versions of the pack, under the name of its digest. */
  blob?: true;
}

export const MANIFEST = "manifest.json";
export const BLOB_FOLDER = "../blob/";
export const WORKER_SCRIPT = "worker/paddleWorker.js";
/** A list of the languages whose letters the pack's dictionaries hold. */
export const LANGUAGES_FILE = "languages.json";
/** The words of languages, as far as they are known, in a file for each: "en.txt". */
export const WORDS_FOLDER = "words";
