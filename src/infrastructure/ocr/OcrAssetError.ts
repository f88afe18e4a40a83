/** A file of the asset pack is missing or damaged, also after a second try. */
export class OcrAssetError extends Error {
  override readonly name = "OcrAssetError";
  readonly path: string;

  constructor(path: string) {
    super(`OCR asset failed integrity check: ${path}`);
    this.path = path;
  }
}
