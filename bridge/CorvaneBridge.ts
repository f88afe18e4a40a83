/**
 * The one door between the UI and the main process: the object `corvane` in the page's global scope.
 * Everything that crosses it is plain data, copied on the way.
 */
export interface CorvaneBridge {
  log: LogBridge;
  sqlite: SqliteBridge;
  updater: UpdaterBridge;
  oauth: OAuthBridge;
  localLlm: LocalLlmBridge;
  covers: CoversBridge;
  tts: TtsBridge;
  downloads: DownloadsBridge;
}

export type Unsubscribe = () => void;

export type LogLevel = "debug" | "info" | "warn" | "error";

export interface LogBridge {
  /** Writes a line without waiting for it; a failure is never reported. */
  write(level: LogLevel, args: unknown[]): void;
}

export interface DownloadsBridge {
  /** Hears of each file that the page lets its reader save. */
  onDone(callback: (download: { path: string; isSaved: boolean }) => void): Unsubscribe;
}

export type SqliteValue = string | number | null | Uint8Array;
export type SqliteRow = Record<string, SqliteValue>;

export interface SqliteBridge {
  exec(sql: string): Promise<void>;
  run(sql: string, params: SqliteValue[]): Promise<void>;
  select(sql: string, params: SqliteValue[]): Promise<SqliteRow[]>;
  txBegin(): Promise<number>;
  txCommit(id: number): Promise<void>;
  txRollback(id: number): Promise<void>;
  txExec(id: number, sql: string): Promise<void>;
  txRun(id: number, sql: string, params: SqliteValue[]): Promise<void>;
  txSelect(id: number, sql: string, params: SqliteValue[]): Promise<SqliteRow[]>;
}

export interface UpdateManifest {
  version: string;
  notes: string;
  url: string;
  /** The digest of the file as hexadecimal digits in either letter case. */
  sha512: string;
}

export interface UpdateInfo extends UpdateManifest {
  available: boolean;
}

export interface UpdateProgress {
  /** Whole number from 0 to 100. */
  percent: number;
}

export interface UpdaterBridge {
  check(): Promise<UpdateInfo>;
  /** Downloads and verifies the artifact of the last check. */
  download(): Promise<void>;
  /** Installs the file of the last download and quits the program. */
  install(): Promise<void>;
  cancel(): Promise<void>;
  onProgress(callback: (progress: UpdateProgress) => void): Unsubscribe;
}

export interface OAuthBridge {
  /** Adds a fresh state to the address and opens it in the system browser. */
  start(url: string): Promise<void>;
  open(url: string): Promise<void>;
  /** The return link that arrived while there was no window; taking it clears it. */
  pending(): Promise<string | null>;
  onReturn(callback: (link: string) => void): Unsubscribe;
}

export interface LocalModel {
  id: string;
  sizeBytes?: number;
  /** Absent when the runtime does not tell. */
  thinking?: boolean;
  /** False for embedding and reranking models, which cannot hold a conversation. */
  chat: boolean;
}

export interface LocalRuntime {
  baseUrl: string;
  runtime: string;
  state: "running" | "unreachable" | "notfound";
  timeoutMs: number;
  /** How long the runtime took to answer. Only while it is running. */
  latencyMs?: number;
  models: LocalModel[];
}

export interface LocalVerifyResult {
  ok: boolean;
  latencyMs: number;
  sourceText: string;
  translation: string;
  /** What went wrong. Only on failure. */
  error?: string;
}

export interface LocalChatInit {
  method?: string;
  headers?: Record<string, string>;
  body?: string;
}

export interface LocalChatAnswer {
  status: number;
  body: string;
}

export interface LocalLlmBridge {
  discover(userAddress?: string): Promise<LocalRuntime[]>;
  verify(baseUrl: string, model: string, sourceLang: string, targetLang: string): Promise<LocalVerifyResult>;
  chat(url: string, init: LocalChatInit, timeoutMs?: number): Promise<LocalChatAnswer>;
}

export interface CoversBridge {
  /** Stores a cover and gives the reference that is kept as the book's cover address. */
  save(bookId: string, bytes: Uint8Array, ext: string): Promise<string>;
  delete(bookId: string): Promise<void>;
}

export interface CatalogVoiceFile {
  /** File name inside the voice's folder. */
  path: string;
  url: string;
  /** The digest as lower-case hexadecimal digits. An empty one isn't checked. */
  md5: string;
  /** Bytes, 0 when unknown. */
  size: number;
}

export interface CatalogVoice {
  id: string;
  name: string;
  lang: string;
  langName: string;
  quality: string;
  files: CatalogVoiceFile[];
}

export interface InstalledVoice {
  id: string;
  name: string;
  lang: string;
  langName: string;
  quality: string;
  bytes: number;
}

export interface PrebakeSentence {
  id: string;
  text: string;
  chapterId: string;
  chapterTitle: string;
  /** The paragraph of the sentence. Sentences of one paragraph are spoken together. */
  paragraphId: string;
  words: string[];
  /** For each word, its raw offset in the book's text. */
  wordRawOffsets: number[];
}

export interface PrebakeProgress {
  done: number;
  total: number;
  sentence: string;
  chapter: string;
  etaMs: number;
}

export interface PrebakeChapter {
  chapterId: string;
  file: string;
  durationMs: number;
  vtt: string;
  seq: number;
  bytes: number;
}

export interface PrebakeResult {
  chapterCount: number;
  /** Ids of the sentences left without audio. */
  failed: string[];
  bytes: number;
}

export interface VoiceInstallProgress {
  voiceId: string;
  /** Bytes. */
  done: number;
  total: number;
}

export type PrebakeProgressEvent = PrebakeProgress & { bookId: string; voiceId: string };
export type ChapterReadyEvent = PrebakeChapter & { bookId: string; voiceId: string; contentHash: string };

/** One audiobook: a book in one voice, made from one version of its text. */
export interface AudiobookKey {
  bookId: string;
  voiceId: string;
  /** The audio hash, not the book's own: see `audioHash`. */
  contentHash: string;
}

export interface TtsBridge {
  listCatalog(): Promise<CatalogVoice[]>;
  installVoice(voiceId: string): Promise<InstalledVoice>;
  removeVoice(voiceId: string): Promise<void>;
  /** Speaks a text and gives the bytes of a WAV file. */
  previewVoice(voiceId: string, text: string): Promise<Uint8Array>;
  prebake(
    bookId: string,
    voiceId: string,
    contentHash: string,
    sentences: PrebakeSentence[],
    bakedChapterIds?: string[],
  ): Promise<PrebakeResult>;
  cancelPrebake(bookId: string, voiceId: string, contentHash: string): Promise<void>;
  /** Deletes an audiobook and gives the number of bytes that its files had. */
  deleteAudiobook(bookId: string, voiceId: string, contentHash: string): Promise<number>;
  /** Moves the audiobooks of a book that has got another id. */
  renameBook(bookId: string, newId: string): Promise<void>;
  /** Removes all voices and audiobooks but the given ones. Does nothing while some are being made. */
  removeLeftovers(voiceIds: string[], audiobooks: AudiobookKey[]): Promise<void>;
  onInstallProgress(callback: (progress: VoiceInstallProgress) => void): Unsubscribe;
  onPrebakeProgress(callback: (progress: PrebakeProgressEvent) => void): Unsubscribe;
  onChapterReady(callback: (chapter: ChapterReadyEvent) => void): Unsubscribe;
}
