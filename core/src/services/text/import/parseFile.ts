import { decodeText } from "./decodeText.ts";
import { parseEpub } from "./epub/parseEpub.ts";
import { fileExtensionOf } from "./fileTypes.ts";
import type { ParsedBook } from "./parsedBook.ts";
import { parseHtml } from "./parseHtml.ts";

/** Lines that only look empty would keep a place of their own on the page. */
const BLANKS_ALONE = /^[^\S\n]+$/gm;

const parseText = (bytes: Uint8Array): ParsedBook => ({ text: decodeText(bytes).replace(BLANKS_ALONE, "") });

/** PDFs are missing: their reader brings a worker of its own. */
const PARSERS_BY_EXTENSION: Record<string, (bytes: Uint8Array) => ParsedBook> = {
  ".epub": parseEpub,
  ".txt": parseText,
  ".text": parseText,
  ".html": parseHtml,
  ".htm": parseHtml,
};

export function parseFile(name: string, bytes: Uint8Array): ParsedBook {
  const ext = fileExtensionOf(name);
  const parse = Object.hasOwn(PARSERS_BY_EXTENSION, ext) ? PARSERS_BY_EXTENSION[ext] : undefined;
  if (!parse) throw new Error(`Unsupported file format: ${ext}`);
  return parse(bytes);
}
