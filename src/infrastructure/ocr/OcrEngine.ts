import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { meanConfidence } from "#core/text/ocr/meanConfidence.ts";
import { resolveOcrAssetBase } from "#core/text/ocr/ocrAssetBase.ts";
import type { Download, OcrEngine as Engine, OcrImage, OcrLine, OcrSession } from "#core/text/ocr/ocrEngine.ts";
import { OCR_LANGUAGES, type OcrLanguage } from "#core/text/ocr/ocrLanguages.ts";
import { buildModelSet } from "./buildModelSet.ts";
import { OcrAssets } from "./OcrAssets.ts";
import { OcrWorkerClient } from "./OcrWorkerClient.ts";
import { LANGUAGES_FILE, WORKER_SCRIPT } from "./packFiles.ts";
import { baseRecognizerOf, modelFilesOf, recognizersFor } from "./paddleModels.ts";
import { sessionPool } from "./sessionPool.ts";
import { threadsFor } from "./threadsFor.ts";
import type { OcrAnswer } from "./workerMessages.ts";

/** A worker with the session that was opened in it. */
interface Reader {
  worker: OcrWorkerClient;
  session: number;
}

type ReadRequest = { type: "sample" } | { type: "recognize"; line: boolean };

export class OcrEngine implements Engine {
  readonly assets = new OcrAssets(resolveOcrAssetBase());
  readonly workers: OcrWorkerClient[] = [];
  readonly firstPass = languagesOfMostUsedRecognizer();
  #script: Promise<string> | undefined;

  async languages(): Promise<readonly OcrLanguage[]> {
    return JSON.parse(new TextDecoder().decode((await this.assets.get([LANGUAGES_FILE])).get(LANGUAGES_FILE)));
  }

  async open(
    languages: readonly OcrLanguage[],
    parallel = 1,
    onDownload?: (download: Download) => void,
  ): Promise<OcrSession> {
    const names = recognizersFor(languages, await this.assets.manifestOf());
    const script = await this.workerScript();
    while (this.workers.length < parallel) this.workers.push(new OcrWorkerClient(script));
    const groups =
      names.length > 1
        ? Array.from({ length: Math.min(parallel, names.length) }, (_, group) =>
            names.filter((_name, at) => at % Math.min(parallel, names.length) === group),
          )
        : Array.from({ length: parallel }, () => names);

    const wasm = await this.assets.wasmPath();
    const files = await this.assets.get([...names.flatMap(modelFilesOf), wasm], onDownload);
    const threads = threadsFor(parallel);
    const readers = await Promise.all(
      groups.map(async (group, at): Promise<Reader> => {
        const worker = this.workers[at]!;
        const models = group.map((name) => buildModelSet(name, files));
        const runtime = worker.hasWasm ? undefined : files.get(wasm)?.slice().buffer;
        const buffers = models.flatMap(({ detection, recognition, dictionary }) => [
          detection,
          recognition,
          dictionary,
        ]);
        const { session } = await worker.request(
          { type: "open", base: this.assets.base, wasm: runtime, threads, models },
          runtime ? [...buffers, runtime] : buffers,
        );
        worker.hasWasm = true;
        if (session === undefined) throw new Error("OCR worker did not open a session");
        return { worker, session };
      }),
    );

    const read = names.length > 1 ? readWithAll(readers, names) : sessionPool(readers, readPage);
    return {
      parallel: names.length > 1 ? 1 : readers.length,
      recognize: (image) => read(image, { type: "recognize", line: false }),
      recognizeLine: (image) => read(image, { type: "recognize", line: true }),
      sample: (image) => read(image, { type: "sample" }),
      async close() {
        await Promise.all(readers.map(({ worker, session }) => worker.request({ type: "close", session })));
      },
    };
  }

  workerScript(): Promise<string> {
    if (!this.#script) {
      const pending = this.assets.get([WORKER_SCRIPT]).then((files) => {
        return URL.createObjectURL(new Blob([...files.values()], { type: "text/javascript" }));
      });
      this.#script = pending;
      pending.catch(() => {
        this.#script = undefined;
      });
    }
    return this.#script;
  }

  dispose(): void {
    for (const worker of this.workers.splice(0)) worker.terminate();
    void this.#script?.then(URL.revokeObjectURL, () => {});
    this.#script = undefined;
  }
}

function languagesOfMostUsedRecognizer(): OcrLanguage[] {
  const groups = Object.values(Object.groupBy(OCR_LANGUAGES, baseRecognizerOf)) as OcrLanguage[][];
  return groups.reduce((largest, group) => (group.length > largest.length ? group : largest));
}

/** Several recognizers read every image, and the one that is surest is believed. */
function readWithAll(readers: readonly Reader[], names: readonly string[]) {
  return async (image: OcrImage, request: ReadRequest): Promise<OcrLine[]> => {
    const answers = await Promise.all(readers.map((reader) => read(reader, image, request)));
    const best = answers.reduce((surest, answer) =>
      meanConfidence(answer.page ?? []) > meanConfidence(surest.page ?? []) ? answer : surest,
    );
    clientLogger.info("ocr recognizer picked", { recognizer: best.recognizer ?? null, of: names });
    return best.page ?? [];
  };
}

async function readPage(reader: Reader, image: OcrImage, request: ReadRequest): Promise<OcrLine[]> {
  return (await read(reader, image, request)).page ?? [];
}

async function read({ worker, session }: Reader, image: OcrImage, request: ReadRequest): Promise<OcrAnswer> {
  const bitmap = await createImageBitmap(image);
  const answer = await worker.request({ ...request, session, image: bitmap }, [bitmap]);
  clientLogger.info("ocr engine timing", { type: request.type, ...answer.timing });
  return answer;
}
