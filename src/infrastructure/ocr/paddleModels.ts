import type { OcrLanguage } from "#core/text/ocr/ocrLanguages.ts";
import type { OcrManifest } from "./packFiles.ts";

interface Recognizer {
  model: string;
  dictionary: string;
  /** Changes to the model's weights, which adapt it to a language. */
  patch?: string;
  /** The recognizer that this one is an adaptation of, and which can stand in for it. */
  specializes?: string;
}

const MULTILINGUAL = {
  model: "recognition/PP-OCRv6_small_rec.onnx",
  dictionary: "recognition/ppocrv6_dict.txt",
};

/** The models, with paths from the pack's `models` folder, and which of them reads which language. */
export const PADDLE_MODELS = {
  detection: "detection/PP-OCRv5_mobile_det_infer.onnx",
  recognizers: {
    multilingual: MULTILINGUAL,
    traditional: { ...MULTILINGUAL, patch: "traditional-chinese", specializes: "multilingual" },
    german: { ...MULTILINGUAL, patch: "german", specializes: "multilingual" },
    eslav: {
      model: "recognition/multi/eslav/v5/eslav_PP-OCRv5_mobile_rec_infer.onnx",
      dictionary: "recognition/multi/eslav/v5/ppocrv5_eslav_dict.txt",
    },
    korean: {
      model: "recognition/multi/korean/v5/korean_PP-OCRv5_mobile_rec_infer.onnx",
      dictionary: "recognition/multi/korean/v5/ppocrv5_korean_dict.txt",
      patch: "korean-spaces",
    },
  } as Record<string, Recognizer>,
  languages: {
    en: "multilingual",
    fr: "multilingual",
    de: "german",
    es: "multilingual",
    it: "multilingual",
    pt: "multilingual",
    nl: "multilingual",
    ru: "eslav",
    "zh-Hans": "multilingual",
    "zh-Hant": "traditional",
    ja: "multilingual",
    ko: "korean",
  } satisfies Record<OcrLanguage, string> as Record<OcrLanguage, string>,
};

/**
 * The recognizers for the languages: a single language has its own, several share the general ones. A pack may lack
 * some of them.
 */
export function recognizersFor(languages: readonly OcrLanguage[], pack: OcrManifest): string[] {
  const wanted = languages.map((language) =>
    languages.length > 1 ? baseRecognizerOf(language) : PADDLE_MODELS.languages[language],
  );
  const isThere = (name: string) => modelFilesOf(name).every((path) => pack[path]);
  const found = wanted.map((name) => (isThere(name) ? name : (recognizerOf(name).specializes ?? name))).filter(isThere);
  // A missing recognizer is told of when its files are fetched.
  return [...new Set(found.length > 0 ? found : wanted)];
}

/** The general recognizer, which the language's own may be an adaptation of. */
export function baseRecognizerOf(language: OcrLanguage): string {
  const name = PADDLE_MODELS.languages[language];
  return recognizerOf(name).specializes ?? name;
}

/** The files of the pack that a recognizer needs: detection, recognition, dictionary, and its patch if it has one. */
export function modelFilesOf(name: string): string[] {
  const { model, dictionary, patch } = recognizerOf(name);
  const patchFiles = patch ? [`patches/${patch}.patch.json`, `patches/${patch}.patch.bin`] : [];
  return [...[PADDLE_MODELS.detection, model, dictionary].map((path) => `models/${path}`), ...patchFiles];
}

function recognizerOf(name: string): Recognizer {
  const recognizer = PADDLE_MODELS.recognizers[name];
  if (!recognizer) throw new Error(`paddle-models.json: no recognizer "${name}"`);
  return recognizer;
}
