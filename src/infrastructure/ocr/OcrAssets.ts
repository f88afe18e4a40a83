import type { Download } from "#core/text/ocr/ocrEngine.ts";
import { OcrAssetError } from "./OcrAssetError.ts";
import { BLOB_FOLDER, MANIFEST, type OcrManifest } from "./packFiles.ts";
import { workAside } from "./workOnFile.ts";

type OnDownload = (download: Download) => void;

const PROGRESS_INTERVAL_MS = 200;
/** How each file is fetched. The second try goes past the browser's cache, which may hold a damaged copy. */
const ATTEMPTS: readonly RequestCache[] = ["default", "reload"];

/** The files of the asset pack, each fetched once and checked against the pack's list. */
export class OcrAssets {
  readonly base: string;
  #manifest: Promise<OcrManifest> | undefined;
  readonly #files = new Map<string, Promise<Blob>>();

  constructor(base: string) {
    this.base = base;
  }

  manifestOf(): Promise<OcrManifest> {
    if (!this.#manifest) {
      const pending = fetchManifest(this.base);
      this.#manifest = pending;
      pending.catch(() => {
        this.#manifest = undefined;
      });
    }
    return this.#manifest;
  }

  /** The path of the inference runtime's binary module. */
  async wasmPath(): Promise<string> {
    const path = Object.keys(await this.manifestOf()).find((key) => key.startsWith("ort/") && key.endsWith(".wasm"));
    if (!path) throw new OcrAssetError("ort/*.wasm");
    return path;
  }

  /**
   * The files in the order asked for. They are blobs, since the page would have to copy bytes for each worker that gets
   * them.
   */
  async get(paths: readonly string[], onProgress?: OnDownload): Promise<Blob[]> {
    const manifest = await this.manifestOf();
    const missing = [...new Set(paths)].filter((path) => !this.#files.has(path));
    const total = missing.reduce((sum, path) => sum + (manifest[path]?.size ?? 0), 0);
    const report = onProgress && missing.length > 0 ? throttledProgress(total, onProgress) : undefined;
    for (const path of missing) {
      const file = fetchVerifiedAsset(this.base, manifest, path, report);
      this.#files.set(path, file);
      // The next call tries again.
      file.catch(() => this.#files.delete(path));
    }
    return Promise.all(paths.map((path) => this.#files.get(path)!));
  }
}

async function fetchManifest(base: string): Promise<OcrManifest> {
  for (const cache of ATTEMPTS) {
    const answer = await fetch(base + MANIFEST, { cache });
    const manifest: OcrManifest | undefined = answer.ok ? await answer.json().catch(() => undefined) : undefined;
    if (manifest) return manifest;
  }
  throw new OcrAssetError(MANIFEST);
}

async function fetchVerifiedAsset(
  base: string,
  manifest: OcrManifest,
  path: string,
  report?: (bytes: number) => void,
): Promise<Blob> {
  const entry = Object.hasOwn(manifest, path) ? manifest[path] : undefined;
  if (!entry) throw new OcrAssetError(path);
  const url = new URL(entry.blob ? BLOB_FOLDER + entry.sha256 : path, base);
  for (const cache of ATTEMPTS) {
    let received = 0;
    const count = (bytes: number) => {
      received += bytes;
      report?.(bytes);
    };
    const answer = await fetch(url, { cache });
    if (answer.ok) {
      const file = await readBody(answer, count);
      if ((await workAside("digest", file)) === entry.sha256) return file;
    }
    report?.(-received);
  }
  throw new OcrAssetError(path);
}

function readBody(answer: Response, count: (bytes: number) => void): Promise<Blob> {
  const counter = new TransformStream<Uint8Array, Uint8Array>({
    transform(chunk, controller) {
      count(chunk.length);
      controller.enqueue(chunk);
    },
  });
  return new Response(answer.body?.pipeThrough(counter)).blob();
}

function throttledProgress(total: number, onProgress: OnDownload): (bytes: number) => void {
  let received = 0;
  let reportedAt = performance.now();
  return (bytes) => {
    received += bytes;
    if (performance.now() - reportedAt < PROGRESS_INTERVAL_MS && received < total) return;
    reportedAt = performance.now();
    onProgress({ received, total });
  };
}
