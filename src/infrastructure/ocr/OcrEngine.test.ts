import { createHash } from "node:crypto";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { OcrImage } from "#core/text/ocr/ocrEngine.ts";
import { OCR_LANGUAGES } from "#core/text/ocr/ocrLanguages.ts";
import { OcrAssets } from "./OcrAssets.ts";
import { OcrEngine } from "./OcrEngine.ts";
import type { OcrManifest } from "./packFiles.ts";
import { baseRecognizerOf, modelFilesOf, PADDLE_MODELS, recognizersFor } from "./paddleModels.ts";
import type { OcrAnswer, OcrRequest } from "./workerMessages.ts";

const BASE = "https://corvane.test/ocr/1/";
const EMPTY_WASM = "\0asm\x01\0\0\0";

let pack: Map<string, string>;
/** Requests whose first answer is damaged. */
let damaged: Set<string>;
let isOffline: boolean;
let requests: string[];
let caches: (RequestCache | undefined)[];
let workers: FakeWorker[];
/** How many pictures are open. They take much memory until they are closed. */
let openImages: number;

function image(name = ""): ImageBitmap {
  openImages += 1;
  return { name, close: () => openImages-- } as unknown as ImageBitmap;
}

/** A worker that reads two lines on each page. Models that know Cyrillic are surer of them. */
class FakeWorker {
  onmessage: (event: { data: unknown }) => void = () => {};
  model = "";

  constructor() {
    workers.push(this);
  }

  postMessage(request: OcrRequest & { id: number }): void {
    void this.answer(request).then(
      (answer) => this.onmessage({ data: { id: request.id, ok: true, ...answer } }),
      ({ message }) => this.onmessage({ data: { id: request.id, ok: false, error: message } }),
    );
  }

  async answer(request: OcrRequest): Promise<OcrAnswer> {
    if (request.type === "open") {
      if (!(request.runtime instanceof WebAssembly.Module)) throw new Error("no runtime");
      const { model } = request;
      this.model =
        "detection" in model ? "detection" : [await model.recognition.text(), model.patch && "patched"].join("");
      if (this.model === "broken") throw new Error("no such model");
      return {};
    }
    if (request.type === "read" && this.model === "upside down") {
      const { name } = request.image as unknown as { name: string };
      return { line: { text: name, confidence: request.isUpsideDown ? 95 : 30 } };
    }
    // This page lies upright.
    if (request.type === "read" && this.model === "noisypatched") {
      return { line: { text: "noisy", confidence: request.isUpsideDown ? 30 : 60 } };
    }
    if (request.type === "read") return { line: { text: this.model, confidence: this.model === "eslav" ? 90 : 40 } };
    const lineAt = (y0: number) => ({ image: image(`${y0}`), bbox: { x0: y0, y0, x1: y0 + 9, y1: y0 + 9 } });
    if (request.type === "find") request.image.close();
    return { lines: "isSample" in request && request.isSample ? [lineAt(0)] : [lineAt(0), lineAt(20)] };
  }

  terminate(): void {
    workers.splice(workers.indexOf(this), 1);
  }
}

beforeEach(() => {
  pack = new Map([
    ["worker/paddleWorker.js", "run()"],
    ["ort/x.mjs", "start()"],
    ["ort/x.wasm", EMPTY_WASM],
  ]);
  for (const name of ["german", "eslav", "korean"]) for (const path of modelFilesOf(name)) pack.set(path, name);
  damaged = new Set();
  isOffline = false;
  requests = [];
  caches = [];
  workers = [];
  openImages = 0;
  vi.stubGlobal("location", { href: "https://corvane.test/read/1" });
  vi.stubGlobal("Worker", FakeWorker);
  vi.stubGlobal("createImageBitmap", async () => image());
  vi.stubGlobal("fetch", async (url: string | URL, { cache }: RequestInit) => {
    const path = `${url}`.replace(/^.*\/ocr\/[^/]+\//, "");
    requests.push(path);
    caches.push(cache);
    if (isOffline) throw new TypeError("Failed to fetch");
    if (path === "manifest.json") return Response.json(manifest());
    return new Response(damaged.delete(path) ? "damaged" : pack.get(path));
  });
});
afterEach(() => vi.unstubAllGlobals());

function manifest(): OcrManifest {
  const entryOf = (content: string) => ({
    sha256: createHash("sha256").update(content).digest("hex"),
    size: content.length,
  });
  return Object.fromEntries([...pack].map(([path, content]) => [path, entryOf(content)]));
}

test("one worker finds the lines; the others read them, in shares for each recognizer, and the surest is believed", async () => {
  const engine = new OcrEngine();
  expect(engine.firstPass).toEqual(OCR_LANGUAGES.filter((language) => !["ru", "ko"].includes(language)));
  const models = () => workers.map(({ model }) => model).sort();
  await engine.open(["de"], 3);
  await expect.poll(models).toEqual(["detection", "germanpatched", "germanpatched", "germanpatched"]);
  const kept = workers.find(({ model }) => model === "detection");

  const all = await engine.open(OCR_LANGUAGES, 6);
  await expect
    .poll(models)
    .toEqual(["detection", ..."eslav eslav german german koreanpatched koreanpatched".split(" ")]);
  expect(workers).toContain(kept);
  expect((await all.recognize({} as OcrImage)).map(({ text }) => text)).toEqual(["eslav", "eslav"]);
  expect(await all.sample({} as OcrImage)).toHaveLength(1);
  expect((await all.recognizeLine({} as OcrImage)).map(({ text }) => text)).toEqual(["eslav"]);
  expect(openImages).toBe(0);
  // Each recognizer has a worker, however few there may be.
  const two = await engine.open(["de", "ko"]);
  expect(await two.recognize({} as OcrImage)).toHaveLength(2);
  const opening = engine.open(["de"]);
  engine.dispose();
  await expect(opening).rejects.toThrow("disposed");
  expect(workers).toEqual([]);
});

test("the words of a language come from the pack, if it has them", async () => {
  pack.set("words/en.txt", "an and\nbee\n");
  const engine = new OcrEngine();
  expect([await engine.wordsOf("en"), await engine.wordsOf("fr")]).toEqual([new Set(["an", "and", "bee"]), new Set()]);
});

test("a page that lies upside down is read from its end, and the next one as if it did too", async () => {
  pack.set(modelFilesOf("eslav")[1]!, "upside down");
  const session = await new OcrEngine().open(["ru"]);
  const page = await session.recognize({} as OcrImage);
  expect(page.map(({ text, bbox }) => [text, bbox])).toEqual([
    ["20", { x0: 0, y0: 0, x1: 9, y1: 9 }],
    ["0", { x0: 20, y0: 20, x1: 29, y1: 29 }],
  ]);
  pack.set(modelFilesOf("korean")[1]!, "noisy");
  const noisy = await (await new OcrEngine().open(["ko"])).recognize({} as OcrImage);
  expect(noisy.map(({ confidence }) => confidence)).toEqual([60, 60]);
  const asked = vi.spyOn(FakeWorker.prototype, "answer");
  const turns = () => asked.mock.calls.flatMap(([request]) => (request.type === "read" ? request.isUpsideDown : []));
  await session.recognize({} as OcrImage);
  expect(turns()).toEqual([true, true]);
  // Handwriting isn't taken for a page, which may lie upside down.
  await session.recognizeLine({} as OcrImage);
  expect(turns()).toEqual([true, true, false]);
});

test("a pack without a language's own recognizer reads with the one it is made from", async () => {
  pack.delete("patches/german.patch.bin");
  await new OcrEngine().open(["de"]);
  await expect.poll(() => workers.map(({ model }) => model)).toContain("german");
  pack.delete(modelFilesOf("eslav")[1]!);
  await expect(new OcrEngine().open(["ru"])).rejects.toThrow(
    "OCR asset failed integrity check: models/recognition/multi/eslav",
  );
  await new OcrEngine().open(["ru", "ko"]);
  await expect.poll(() => workers.map(({ model }) => model)).toContain("koreanpatched");
});

test("a model that can't be loaded is told to who waits for it, and to who reads", async () => {
  pack.set(modelFilesOf("eslav")[1]!, "broken");
  const session = await new OcrEngine().open(["ru"]);
  await expect(session.ready()).rejects.toThrow("OCR worker: no such model");
  await expect(session.recognize({} as OcrImage)).rejects.toThrow("OCR worker: no such model");
});

test("a damaged file is fetched again, and its progress taken back; nothing is fetched twice", async () => {
  damaged.add("ort/x.wasm");
  const assets = new OcrAssets(BASE);
  const progress: number[] = [];
  vi.spyOn(performance, "now").mockImplementation(() => progress.length * 1000 + requests.length * 1000);
  const both = await Promise.all([
    assets.get(["ort/x.wasm"], ({ received }) => progress.push(received)),
    assets.get(["ort/x.wasm"]),
  ]);
  vi.restoreAllMocks();
  expect(await Promise.all(both.map(([file]) => file?.text()))).toEqual([EMPTY_WASM, EMPTY_WASM]);
  expect(requests).toEqual(["manifest.json", "ort/x.wasm", "ort/x.wasm"]);
  // The browser may have kept the damaged file, so the second try goes past its cache.
  expect(caches).toEqual(["default", "default", "reload"]);
  expect(progress).toEqual([7, 0, 8]);
});

test("a file that stays damaged fails by name, and is tried again by the next one who asks", async () => {
  const assets = new OcrAssets(BASE);
  await assets.manifestOf();
  pack.set("ort/x.wasm", "other");
  await expect(assets.get(["ort/x.wasm"])).rejects.toMatchObject({ name: "OcrAssetError", path: "ort/x.wasm" });
  pack.set("ort/x.wasm", EMPTY_WASM);
  expect(await assets.get(["ort/x.wasm"])).toHaveLength(1);
});

test("a file that all versions of the pack have in common lies beside them, under its digest", async () => {
  const sha256 = createHash("sha256").update("weights").digest("hex");
  pack.set(sha256, "weights");
  const answer = fetch;
  vi.stubGlobal("fetch", async (url: string | URL, options: RequestInit) =>
    `${url}`.endsWith("manifest.json")
      ? Response.json({ "models/x.onnx": { sha256, size: 7, blob: true } })
      : answer(url, options),
  );
  const [file] = await new OcrAssets(BASE).get(["models/x.onnx"]);
  expect(await file?.text()).toBe("weights");
});

test("German and traditional Chinese have recognizers of their own, unless other languages are read beside them", () => {
  const files = Object.keys(PADDLE_MODELS.recognizers).flatMap(modelFilesOf);
  const whole = Object.fromEntries(files.map((path) => [path, { sha256: "", size: 0 }]));
  const own = OCR_LANGUAGES.filter((language) => recognizersFor([language], whole)[0] !== baseRecognizerOf(language));
  expect(own.toSorted()).toEqual(["de", "zh-Hant"]);
  expect(recognizersFor(["de", "zh-Hant", "ru"], whole)).toEqual(["multilingual", "eslav"]);
});

test("an engine that is left while it opens leaves nothing in memory", async () => {
  const [made, freed] = [vi.spyOn(URL, "createObjectURL"), vi.spyOn(URL, "revokeObjectURL")];
  const engine = new OcrEngine();
  const answer = fetch;
  vi.stubGlobal("fetch", (url: string | URL, options: RequestInit) => {
    if (`${url}`.endsWith("paddleWorker.js")) engine.dispose();
    return answer(url, options);
  });
  await expect(engine.open(["de"])).rejects.toThrow("disposed");
  expect(made.mock.results.map(({ value }) => value)).toHaveLength(1);
  expect(freed.mock.calls.flat()).toContain(made.mock.results[0]?.value);
  vi.restoreAllMocks();
});

test("a worker's script that didn't arrive is asked for again", async () => {
  const engine = new OcrEngine();
  await engine.assets.manifestOf();
  pack.set("worker/paddleWorker.js", "half");
  await expect(engine.open(["de"])).rejects.toThrow("worker/paddleWorker.js");
  pack.set("worker/paddleWorker.js", "run()");
  await engine.open(["de"]);
});

test("a pack that was out of reach is asked for again", async () => {
  const assets = new OcrAssets(BASE);
  const pageFetch = fetch;
  isOffline = true;
  await expect(assets.get(["ort/x.wasm"])).rejects.toThrow("Failed to fetch");
  isOffline = false;
  vi.stubGlobal("fetch", async () => new Response("<!doctype html>"));
  await expect(assets.get(["ort/x.wasm"])).rejects.toMatchObject({ name: "OcrAssetError", path: "manifest.json" });
  vi.stubGlobal("fetch", pageFetch);
  const progress = vi.fn();
  expect(await assets.get(["ort/x.wasm"], progress)).toHaveLength(1);
  expect(progress).toHaveBeenLastCalledWith({ received: EMPTY_WASM.length, total: EMPTY_WASM.length });
});
