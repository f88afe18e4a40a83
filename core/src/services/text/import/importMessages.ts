import { bookLanguageOf, detectIso3 } from "#core/base/language/detectLanguage.ts";
import { drawableName } from "#core/base/language/drawableName.ts";
import type { TocEntry } from "#core/data/backend/records/books.ts";
import { coverColorFromText } from "#core/data/books/coverColorFromText.ts";
import { resolveBookToc } from "../chapters/detectToc.ts";
import { type FromEnrichmentWorker, postSentences } from "../enrichment/enrichmentMessages.ts";
import { computeContentHash } from "./computeContentHash.ts";
import { fileExtensionOf, MAX_UPLOAD_BYTES } from "./fileTypes.ts";
import { EmptyTextError, NoTextFoundError, type PostedError, UnpackedTooLargeError } from "./importErrors.ts";
import type { ParsedBook } from "./parsedBook.ts";
import { parseFile } from "./parseFile.ts";
import { parsePdf } from "./pdf/parsePdf.ts";

/** A file to read, or a book that was read already; either way the rest is found out from the text. */
export type ToImportWorker = { kind: "file"; file: File } | { kind: "parsed"; parsed: ParsedBook };

export type FromImportWorker =
  | { kind: "stage"; stage: ImportStage }
  /** The text as it is stored, while the rest is still being found out. */
  | { kind: "text"; bytes: Uint8Array<ArrayBuffer> }
  /** The text's sentences follow, told as the enrichment worker tells them. */
  | { kind: "done"; book: ImportedBook }
  | ({ kind: "error" } & PostedError);

/** What has just been finished, in this order. */
export type ImportStage = "parsed" | "described" | "hashed";

/** A book as the file and its text tell it. */
export interface ImportedBook extends ParsedBook {
  toc: TocEntry[];
  language: string;
  contentHash: string;
  coverColor: string | null;
}

/** A text with more lines is no book. Its sentences alone would take gigabytes. */
const MOST_LINES = 10_000_000;
/** In more lines chapters aren't looked for: that would fill the memory, as a hundred megabytes of short ones do. */
const MOST_SEARCHED_LINES = 3_000_000;
/** More than the largest dictionary lists. A file of a megabyte can unpack to millions, which no window can show. */
const MOST_CHAPTERS = 100_000;

/** The worker's whole work. */
export async function answerImportMessage(
  message: ToImportWorker,
  post: (answer: FromImportWorker | FromEnrichmentWorker, transfer?: ArrayBuffer[]) => void,
): Promise<void> {
  try {
    const parsed = message.kind === "parsed" ? message.parsed : await readFile(message.file);
    const finish = (stage: ImportStage) => post({ kind: "stage", stage });
    if (parsed.text.trim() === "") throw new EmptyTextError("the file holds no text");
    if (parsed.text.length > MAX_UPLOAD_BYTES)
      throw new UnpackedTooLargeError("the text is longer than any file may be");
    if (hasMoreLines(parsed.text, MOST_LINES)) throw new Error("the text has too many lines");
    finish("parsed");
    const bytes = new TextEncoder().encode(parsed.text);
    post({ kind: "text", bytes }, [bytes.buffer]);
    const book = describeBook(parsed, finish);
    post({ kind: "done", book }, book.cover ? [book.cover.data.buffer as ArrayBuffer] : []);
    postSentences(book.text, { stored: book.toc, manual: [] }, post);
  } catch (error) {
    const { name, message: text } = error instanceof Error ? error : new Error(String(error));
    post({ kind: "error", name, message: text, found: error instanceof NoTextFoundError ? error.found : undefined });
  }
}

async function readFile(file: File): Promise<ParsedBook> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  return fileExtensionOf(file.name) === ".pdf" ? parsePdf(bytes) : parseFile(file.name, bytes);
}

function describeBook({ setApart, ...parsed }: ParsedBook, finish: (stage: ImportStage) => void): ImportedBook {
  const { text } = parsed;
  const iso3 = detectIso3(text, parsed.declaredLanguage);
  const found = hasMoreLines(text, MOST_SEARCHED_LINES)
    ? (parsed.toc ?? [])
    : resolveBookToc(text, parsed.toc, iso3, setApart);
  const toc = found.slice(0, MOST_CHAPTERS).map((entry) => ({ ...entry, title: drawableName(entry.title) }));
  finish("described");
  const contentHash = computeContentHash(text);
  const coverColor = coverColorFromText(text);
  finish("hashed");
  return { ...parsed, toc, language: bookLanguageOf(iso3), contentHash, coverColor };
}

function hasMoreLines(text: string, most: number): boolean {
  let lines = 0;
  for (let at = text.indexOf("\n"); at >= 0 && lines <= most; at = text.indexOf("\n", at + 1)) lines += 1;
  return lines > most;
}
