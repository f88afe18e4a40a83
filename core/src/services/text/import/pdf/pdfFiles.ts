/** Where the UI serves the files that the PDF reader loads by itself; `vite.config.ts` puts them there. */
export const PDF_FILES_PATH = "/pdf-reader";

/** Character maps of Chinese, Japanese and Korean fonts, decoders of scanned images, and the fonts every reader has. */
export const PDF_FOLDERS = { cMapUrl: "cmaps", wasmUrl: "wasm", standardFontDataUrl: "standard_fonts" } as const;

export function pdfFileUrls(): Record<keyof typeof PDF_FOLDERS, string> {
  const urlOf = (folder: string) => new URL(`${PDF_FILES_PATH}/${folder}/`, location.href).href;
  return {
    cMapUrl: urlOf(PDF_FOLDERS.cMapUrl),
    wasmUrl: urlOf(PDF_FOLDERS.wasmUrl),
    standardFontDataUrl: urlOf(PDF_FOLDERS.standardFontDataUrl),
  };
}
