import { decodeText } from "./decodeText.ts";
import { parseEpub } from "./epub/parseEpub.ts";
import { fileExtensionOf, type SupportedExtension } from "./fileTypes.ts";
import type { ParsedBook } from "./parsedBook.ts";
import { parseHtml } from "./parseHtml.ts";
import { singleSpaced } from "./singleSpaced.ts";

/** Lines that only look empty would keep a place of their own on the page. */
const BLANKS_ALONE = /^[^\S\n]+$/gm;

/** Each blank line takes as much memory as a sentence, and a file may hold millions of them. */
const ENDLESS_GAP = "\n".repeat(1000);

const parseText = (bytes: Uint8Array): ParsedBook => ({
  text: singleSpaced(decodeText(bytes).replace(BLANKS_ALONE, "").replaceAll(ENDLESS_GAP, "\n\n")),
});

/** PDFs are missing: their reader brings a worker of its own. */
const PARSERS_BY_EXTENSION: Record<Exclude<SupportedExtension, ".pdf">, (bytes: Uint8Array) => ParsedBook> = {
  ".epub": parseEpub,
  ".txt": parseText,
  ".text": parseText,
  ".html": parseHtml,
  ".htm": parseHtml,
};

export function parseFile(name: string, bytes: Uint8Array): ParsedBook {
  const ext = fileExtensionOf(name);
  if (!Object.hasOwn(PARSERS_BY_EXTENSION, ext)) throw new Error(`Unsupported file format: ${ext}`);
  return PARSERS_BY_EXTENSION[ext as keyof typeof PARSERS_BY_EXTENSION](bytes);
}
