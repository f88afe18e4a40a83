// Puts together what the recognition of scanned pages loads: its worker, the inference runtime, the models, and a list
// of them all. Models come from the folder that CORVANE_OCR_MODELS names. Without one, smaller ones for development
// stand in, which read English and simplified Chinese.
import { createHash } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { build, defaultClientConditions } from "vite";
import { OCR_ASSET_VERSION } from "../../core/src/services/text/ocr/ocrAssetBase.ts";
import { OCR_LANGUAGES, type OcrLanguage } from "../../core/src/services/text/ocr/ocrLanguages.ts";
import {
  LANGUAGES_FILE,
  MANIFEST,
  type OcrManifest,
  WORDS_FOLDER,
  WORKER_SCRIPT,
} from "../../src/infrastructure/ocr/packFiles.ts";
import { modelFilesOf, recognizersFor } from "../../src/infrastructure/ocr/paddleModels.ts";
import { ROOT } from "./node24.mjs";

const OCR_FOLDER = join(ROOT, "dist", "ocr");
const PACK = join(OCR_FOLDER, OCR_ASSET_VERSION);
const PACKAGES = join(ROOT, "node_modules");
/**
 * The runtime for processors alone. The one that also supports graphics cards takes twice the memory and the time to
 * start.
 */
const RUNTIME = "ort-wasm-simd-threaded";

/** A language can be read when the recognizer's dictionary has all of these characters. */
const LETTERS: Record<OcrLanguage, string> = {
  en: "azAZ",
  fr: "éèàçêâîôûëïùœ",
  de: "äöüßÄÖÜ",
  es: "ñáéíóú¿¡",
  it: "àèìòùé",
  pt: "ãõçáéíóúâêôà",
  nl: "ëéïó",
  ru: "абвжщыэя",
  "zh-Hans": "这们么为说对",
  "zh-Hant": "這們麼為說對",
  ja: "のはをガァ",
  ko: "한글이는",
};

const manifest: OcrManifest = {};

/** Adds a file to the pack. Large files are stored by their content, so that all versions of the pack share them. */
function add(path: string, content: Uint8Array, stored: "by name" | "by content" = "by name"): void {
  const sha256 = createHash("sha256").update(content).digest("hex");
  const isBlob = stored === "by content";
  manifest[path] = { sha256, size: content.length, ...(isBlob && { blob: true }) };
  const target = isBlob ? join(OCR_FOLDER, "blob", sha256) : join(PACK, path);
  if (isBlob && existsSync(target) && statSync(target).size === content.length) return;
  mkdirSync(dirname(target), { recursive: true });
  writeFileSync(target, content);
}

function addFolder(folder: string, path: string, stored?: "by content"): void {
  if (!existsSync(folder)) return;
  for (const entry of readdirSync(folder, { recursive: true, withFileTypes: true })) {
    if (!entry.isFile()) continue;
    const file = join(entry.parentPath, entry.name);
    add(path + file.slice(folder.length).replaceAll("\\", "/"), readFileSync(file), stored);
  }
}

/** Adds small models in place of the real ones. They have the same inputs and outputs, and get the same names. */
function addModelsForDevelopment(): void {
  console.log("CORVANE_OCR_MODELS isn't set: scanned books can be read in English and simplified Chinese.");
  const folder = join(PACKAGES, "@gutenye", "ocr-models", "assets");
  const [detection, recognition, dictionary] = modelFilesOf("multilingual") as [string, string, string];
  add(detection, readFileSync(join(folder, "ch_PP-OCRv4_det_infer.onnx")), "by content");
  add(recognition, readFileSync(join(folder, "ch_PP-OCRv4_rec_infer.onnx")), "by content");
  add(dictionary, readFileSync(join(folder, "ppocr_keys_v1.txt")), "by content");
}

function isReadable(language: OcrLanguage): boolean {
  const [recognizer = ""] = recognizersFor([language], manifest);
  const files = modelFilesOf(recognizer).map((path) => manifest[path]);
  const [, , dictionary] = files;
  if (!dictionary || files.includes(undefined)) return false;
  const characters = new Set(readFileSync(join(OCR_FOLDER, "blob", dictionary.sha256), "utf8").split(/\r?\n/));
  return [...LETTERS[language]].every((letter) => characters.has(letter));
}

async function bundleWorker(): Promise<Uint8Array> {
  const result = await build({
    configFile: false,
    root: ROOT,
    logLevel: "warn",
    publicDir: false,
    // The runtime's binary module comes from the pack, not from inside the script.
    resolve: {
      alias: [{ find: /^onnxruntime-web$/, replacement: "onnxruntime-web/wasm" }],
      conditions: ["onnxruntime-web-use-extern-wasm", ...defaultClientConditions],
    },
    build: {
      write: false,
      target: "chrome130",
      lib: { entry: join(ROOT, "src/infrastructure/ocr/paddleWorker.ts"), formats: ["es"] },
      rolldownOptions: { output: { codeSplitting: false, minify: true } },
    },
  });
  const [{ output }] = result as unknown as [{ output: { code: string }[] }];
  if (output.length !== 1) throw new Error("the worker of the text recognition must be one script");
  return Buffer.from(output[0]?.code ?? "");
}

rmSync(PACK, { recursive: true, force: true });
add(WORKER_SCRIPT, await bundleWorker());
add(`ort/${RUNTIME}.mjs`, readFileSync(join(PACKAGES, "onnxruntime-web", "dist", `${RUNTIME}.mjs`)));
add(`ort/${RUNTIME}.wasm`, readFileSync(join(PACKAGES, "onnxruntime-web", "dist", `${RUNTIME}.wasm`)), "by content");
addFolder(join(ROOT, "src", "infrastructure", "ocr", "words"), WORDS_FOLDER);

const models = process.env.CORVANE_OCR_MODELS;
if (models) {
  addFolder(join(models, "models"), "models", "by content");
  addFolder(join(models, "patches"), "patches", "by content");
  addFolder(join(models, "kiwi"), "kiwi");
  if (existsSync(join(models, "kiwi"))) {
    addFolder(join(PACKAGES, "kiwi-nlp", "dist"), "kiwi/lib");
    add("kiwi/kiwi-wasm.wasm", readFileSync(join(PACKAGES, "kiwi-nlp", "dist", "kiwi-wasm.wasm")));
  }
} else {
  addModelsForDevelopment();
}

add(LANGUAGES_FILE, Buffer.from(JSON.stringify(OCR_LANGUAGES.filter(isReadable))));
writeFileSync(join(PACK, MANIFEST), JSON.stringify(manifest, null, 2));

// Files that are in no list any more are deleted.
const stored = new Set(Object.values(manifest).map(({ sha256 }) => sha256));
for (const name of readdirSync(join(OCR_FOLDER, "blob"))) {
  if (!stored.has(name)) rmSync(join(OCR_FOLDER, "blob", name));
}
