import { platform } from "#core/base/registry/platform.ts";

/** The asset pack's version; another pack gets another one, so that files in a cache never mix. */
export const OCR_ASSET_VERSION = "0.5.87-5";
export const OCR_ASSET_BASE_PATH = `/ocr/${OCR_ASSET_VERSION}/`;

/** Where the models, the inference runtime and the rest of the pack lie, with a slash at its end. */
export function resolveOcrAssetBase(): string {
  return platform.ocrAssetBase ?? new URL(OCR_ASSET_BASE_PATH, location.href).href;
}
