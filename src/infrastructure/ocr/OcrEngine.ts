import { resolveOcrAssetBase } from "#core/text/ocr/ocrAssetBase.ts";
import type { Download, OcrEngine as Engine, OcrSession } from "#core/text/ocr/ocrEngine.ts";
import { OCR_LANGUAGES, type OcrLanguage } from "#core/text/ocr/ocrLanguages.ts";
import { OcrAssets } from "./OcrAssets.ts";
import { OcrWorkerPool } from "./OcrWorkerPool.ts";
import { ocrSession } from "./ocrSession.ts";
import { LANGUAGES_FILE, WORDS_FOLDER, WORKER_SCRIPT } from "./packFiles.ts";
import { baseRecognizerOf, modelFilesOf, recognizersFor } from "./paddleModels.ts";
import type { OcrModel } from "./workerMessages.ts";
import { workAside } from "./workOnFile.ts";

/**
 * One worker finds the lines of pages, which takes much memory and little time. The others read them, which is the other
 * way round.
 */
export class OcrEngine implements Engine {
  readonly assets = new OcrAssets(resolveOcrAssetBase());
  readonly firstPass = languagesOfMostUsedRecognizer();
  #script: Promise<string> | undefined;
  #runtime: Promise<WebAssembly.Module> | undefined;
  /** The pools of workers, by what they were opened for. */
  #pools = new Map<string, OcrWorkerPool>();
  #isDisposed = false;

  async languages(): Promise<readonly OcrLanguage[]> {
    const [file] = await this.assets.get([LANGUAGES_FILE]);
    return JSON.parse((await file?.text()) ?? "[]");
  }

  async wordsOf(language: OcrLanguage): Promise<ReadonlySet<string>> {
    const path = `${WORDS_FOLDER}/${language}.txt`;
    const manifest = await this.assets.manifestOf();
    const [file] = manifest[path] ? await this.assets.get([path]) : [];
    return new Set((await file?.text())?.match(/\S+/g));
  }

  async open(
    languages: readonly OcrLanguage[],
    parallel = 1,
    onDownload?: (download: Download) => void,
  ): Promise<OcrSession> {
    const names = recognizersFor(languages, await this.assets.manifestOf());
    const files = [await this.assets.wasmPath(), ...names.flatMap(modelFilesOf)];
    const [wasm, detection] = (await this.assets.get(files, onDownload)) as [Blob, Blob];
    this.#runtime ??= workAside("compile", wasm).catch((error: unknown) => {
      this.#runtime = undefined;
      throw error;
    });
    const [script, runtime] = await Promise.all([this.workerScript(), this.#runtime]);
    const models = await Promise.all(names.map((name) => this.#modelOf(name)));
    if (this.#isDisposed) throw new Error("OCR engine was disposed of");
    // From here on nothing waits: of two who open the same, the second one gets the workers of the first.
    const before = this.#pools;
    const pools = new Map<string, OcrWorkerPool>();
    const poolOf = (name: string, count: number, model: OcrModel) => {
      const key = `${name} × ${count}`;
      const open = { type: "open", base: this.assets.base, runtime, model } as const;
      const pool = before.get(key) ?? new OcrWorkerPool(script, count, open);
      pools.set(key, pool);
      return pool;
    };
    const count = Math.max(1, Math.floor(parallel / names.length));
    const finder = poolOf("detection", 1, { detection });
    const recognizers = names.map((name, at) => ({ name, pool: poolOf(name, count, models[at]!) }));
    for (const [key, pool] of before) if (!pools.has(key)) pool.terminate();
    this.#pools = pools;
    return ocrSession(finder, recognizers);
  }

  workerScript(): Promise<string> {
    if (!this.#script) {
      const pending = this.assets
        .get([WORKER_SCRIPT])
        .then((files) => URL.createObjectURL(new Blob(files, { type: "text/javascript" })));
      this.#script = pending;
      pending.catch(() => {
        this.#script = undefined;
      });
    }
    return this.#script;
  }

  dispose(): void {
    this.#isDisposed = true;
    for (const pool of this.#pools.values()) pool.terminate();
    this.#pools.clear();
    void this.#script?.then(URL.revokeObjectURL, () => {});
    this.#script = undefined;
  }

  async #modelOf(recognizer: string): Promise<OcrModel> {
    const files = (await this.assets.get(modelFilesOf(recognizer))) as [Blob, Blob, Blob, Blob?, Blob?];
    const [, recognition, dictionary, places, weights] = files;
    return { recognition, dictionary, patch: places && weights && [places, weights] };
  }
}

function languagesOfMostUsedRecognizer(): OcrLanguage[] {
  const groups = Object.values(Object.groupBy(OCR_LANGUAGES, baseRecognizerOf)) as OcrLanguage[][];
  return groups.reduce((largest, group) => (group.length > largest.length ? group : largest));
}
