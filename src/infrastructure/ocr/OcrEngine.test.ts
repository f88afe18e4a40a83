import { createHash } from "node:crypto";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { OcrImage } from "#core/text/ocr/ocrEngine.ts";
import { OCR_LANGUAGES } from "#core/text/ocr/ocrLanguages.ts";
import { OcrAssets } from "./OcrAssets.ts";
import { OcrEngine } from "./OcrEngine.ts";
import type { OcrManifest } from "./packFiles.ts";
import { modelFilesOf } from "./paddleModels.ts";
import type { OcrRequest } from "./workerMessages.ts";

const BASE = "https://corvane.test/ocr/1/";
const PATCH = { "german.patch.json": '{"writes":[{"offset":4,"stride":8,"count":2}]}', "german.patch.bin": "AAAABBBB" };

let pack: Map<string, string>;
/** Requests whose first answer is damaged. */
let damaged: Set<string>;
let requests: string[];
let workers: FakeWorker[];

/** Answers each recognizer's reading with its own confidence. */
class FakeWorker {
  onmessage: (event: { data: unknown }) => void = () => {};
  readonly opened: { names: string[]; hasWasm: boolean; model: string }[] = [];

  constructor() {
    workers.push(this);
  }

  postMessage(request: OcrRequest & { id: number }): void {
    const reply = (answer: object) =>
      queueMicrotask(() => this.onmessage({ data: { id: request.id, ok: true, ...answer } }));
    if (request.type === "open") {
      const names = request.models.map(({ name }) => name);
      const model = new TextDecoder().decode(request.models[0]?.recognition);
      this.opened.push({ names, hasWasm: request.wasm !== undefined, model });
      reply({ session: this.opened.length });
    } else if (request.type === "close") {
      reply({});
    } else {
      const names = this.opened[request.session - 1]?.names ?? [];
      const confidence = names.includes("eslav") ? 90 : 40;
      reply({ page: [{ text: names.join("+"), confidence, bbox: {} }], recognizer: names[0], timing: {} });
    }
  }

  terminate(): void {}
}

beforeEach(() => {
  pack = new Map([
    ["worker/paddleWorker.js", "run()"],
    ["ort/x.wasm", "wasm"],
  ]);
  for (const name of ["german", "eslav", "korean"]) {
    for (const path of modelFilesOf(name)) pack.set(path, path.endsWith(".json") ? '{"writes":[]}' : "");
  }
  for (const path of modelFilesOf("german").slice(0, 3)) pack.set(path, "0123456789abcdef");
  for (const [file, content] of Object.entries(PATCH)) pack.set(`patches/${file}`, content);
  damaged = new Set();
  requests = [];
  workers = [];
  vi.stubGlobal("location", { href: "https://corvane.test/read/1" });
  vi.stubGlobal("Worker", FakeWorker);
  vi.stubGlobal("createImageBitmap", async () => ({}));
  vi.stubGlobal("fetch", async (url: string | URL) => {
    const path = `${url}`.replace(/^.*\/ocr\/[^/]+\//, "");
    requests.push(path);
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

test("each language gets its own recognizer, several the general ones, spread over the workers", async () => {
  const engine = new OcrEngine();
  expect(engine.firstPass).toEqual(OCR_LANGUAGES.filter((language) => !["ru", "ko"].includes(language)));
  const german = await engine.open(["de"], 2);
  const all = await engine.open(OCR_LANGUAGES, 2);
  expect([german.parallel, all.parallel]).toEqual([2, 1]);
  const patched = "0123AAAA89abBBBB";
  expect(workers.map(({ opened }) => opened)).toEqual([
    [
      { names: ["german"], hasWasm: true, model: patched },
      { names: ["multilingual", "korean"], hasWasm: false, model: "0123456789abcdef" },
    ],
    [
      { names: ["german"], hasWasm: true, model: patched },
      { names: ["eslav"], hasWasm: false, model: "" },
    ],
  ]);
  expect((await all.recognizeLine({} as OcrImage)).map(({ text }) => text)).toEqual(["eslav"]);
});

test("a pack without a language's own recognizer reads with the one it is made from", async () => {
  pack.delete("patches/german.patch.bin");
  await new OcrEngine().open(["de"]);
  expect(workers[0]?.opened[0]?.names).toEqual(["multilingual"]);
  pack.delete(modelFilesOf("eslav")[1]!);
  await expect(new OcrEngine().open(["ru"])).rejects.toThrow(
    "OCR asset failed integrity check: models/recognition/multi/eslav",
  );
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
  expect(both.map((files) => new TextDecoder().decode(files.get("ort/x.wasm")))).toEqual(["wasm", "wasm"]);
  expect(requests).toEqual(["manifest.json", "ort/x.wasm", "ort/x.wasm"]);
  expect(progress).toEqual([7, 0, 4]);
});

test("a file that stays damaged fails by name, and is tried again by the next one who asks", async () => {
  const assets = new OcrAssets(BASE);
  await assets.manifestOf();
  pack.set("ort/x.wasm", "other");
  await expect(assets.get(["ort/x.wasm"])).rejects.toMatchObject({ name: "OcrAssetError", path: "ort/x.wasm" });
  pack.set("ort/x.wasm", "wasm");
  expect((await assets.get(["ort/x.wasm"])).size).toBe(1);
});
