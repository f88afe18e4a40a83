import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { isDrawable } from "#core/base/pictures/isDrawable.ts";
import type { TocEntry } from "#core/data/backend/records/books.ts";
import { coverExtOfMediaType } from "#core/text/import/coverTypes.ts";
import { chapterStart } from "../chapterStart.ts";
import { headingsToc } from "../headingsToc.ts";
import { htmlToText, type MarkupText } from "../htmlToText.ts";
import { NoTextFoundError } from "../importErrors.ts";
import { joinTexts } from "../joinTexts.ts";
import { leadsIntoText } from "../leadsIntoText.ts";
import type { CoverImage, ParsedBook } from "../parsedBook.ts";
import { decodeMarkup } from "../parseHtml.ts";
import { isIntact, onceEach, unpackEntry } from "./archive.ts";
import { readTocLinks } from "./epubToc.ts";
import { type EpubManifestItem, type EpubPackage, openEpub } from "./openEpub.ts";

const MIN_EPUB_TEXT_CHARS = 200;
/** A cover has so many bytes at least. A smaller picture is an ornament or a placeholder. */
const MIN_COVER_BYTES = 1024;

const MOST_LOGGED = 20;
const MOST_COMPARED_NAMES = 4;

interface Chapter extends MarkupText {
  path: string;
}

export function parseEpub(bytes: Uint8Array): ParsedBook {
  const epub = openEpub(bytes);
  const { chapters, isDamaged } = readEpubChapters(epub);
  const { text, starts } = joinTexts(chapters.map((chapter) => chapter.text));
  const chars = text.trim().length;
  clientLogger.info("epub text extraction", { chars, chapters: chapters.length });
  if (chars < MIN_EPUB_TEXT_CHARS) {
    const message = "EPUB has no extractable text (scanned book?) — try a different format";
    // Where no chapter could be read, the book may be locked.
    throw chapters.length > 0 || !isDamaged ? new NoTextFoundError(message) : new Error(message);
  }
  return {
    text,
    ...(isDamaged && { isDamaged }),
    cover: epubCover(epub),
    toc: epubToc(epub, text, chapters, starts),
    setApart: setApartIn(chapters, starts),
    ...epub.metadata,
  };
}

/** What can't be read is left out: the other chapters are still a book. */
function readEpubChapters({ archive, spine }: EpubPackage): { chapters: Chapter[]; isDamaged: boolean } {
  const chapters: Chapter[] = [];
  const failures: unknown[][] = [];
  let isDamaged = false;
  for (const { id, fullPath: path, mediaType } of spine) {
    // A picture may be a page of its own.
    if (/^image\/(?!svg)/.test(mediaType)) continue;
    try {
      const bytes = unpackEntry(archive, path);
      if (!bytes) throw new Error(`epub: missing or damaged zip entry ${path}`);
      chapters.push({ path, ...htmlToText(decodeMarkup(bytes)) });
      isDamaged ||= !isIntact(archive, path, bytes);
    } catch (err) {
      failures.push([err, { id, path }]);
    }
  }
  for (const failure of failures.slice(0, MOST_LOGGED)) clientLogger.warn("epub chapter read failed", ...failure);
  return { chapters, isDamaged: isDamaged || failures.length > 0 };
}

function epubToc(epub: EpubPackage, text: string, chapters: Chapter[], starts: number[]): TocEntry[] | undefined {
  const placed = chapters.map(({ path, anchors }, at) => ({ path, start: starts[at] ?? 0, anchors }));
  const byPath = new Map(placed.map((chapter) => [chapter.path, chapter]));
  const byTail = Map.groupBy(
    placed.flatMap((chapter) => tailsOf(chapter.path).map((tail) => ({ tail, chapter }))),
    ({ tail }) => tail,
  );
  const toc = readTocLinks(epub).flatMap(({ title, level, path, fragment }) => {
    // Some contents leave out a folder.
    const namesakes = tailsOf(path)
      .map((tail) => byTail.get(tail))
      .find((found) => found?.length === 1);
    const chapter = byPath.get(path) ?? namesakes?.[0]?.chapter;
    if (!chapter) return [];
    const heading = chapter.start + (chapter.anchors.get(fragment) ?? 0);
    return [{ title, level, charOffset: chapterStart(text, heading, chapter.start) }];
  });
  if (toc.length > 0 && leadsIntoText(toc, text)) return toc;
  const headings = chapters.flatMap((chapter, at) =>
    chapter.headings.map(({ level, charOffset, end }) => {
      const start = starts[at] ?? 0;
      return { level, charOffset: start + charOffset, end: start + end };
    }),
  );
  return headingsToc(text, headings, setApartIn(chapters, starts));
}

const setApartIn = (chapters: readonly Chapter[], starts: readonly number[]): number[] =>
  chapters.flatMap(({ setApart }, at) => setApart.map((offset) => (starts[at] ?? 0) + offset));

/** The name of a file with the folders around it, the most first. */
function tailsOf(path: string): string[] {
  const segments = path.split("/").slice(-MOST_COMPARED_NAMES);
  return segments.map((_, at) => segments.slice(at).join("/"));
}

function epubCover({ archive, manifest, coverID }: EpubPackage): CoverImage | undefined {
  const items = [...manifest.values()].filter(({ mediaType }) => !/html|svg/.test(mediaType));
  const images = items.filter(({ mediaType }) => mediaType.startsWith("image/"));
  const named = [
    ...items.filter(({ id }) => id === coverID),
    ...images.filter(({ properties }) => properties.includes("cover-image")),
    ...images.filter(({ id, fullPath }) => /cover/i.test(id + fullPath)),
  ];
  const candidates: EpubManifestItem[] = named.length === 0 && images.length === 1 ? images : named;
  for (const { fullPath, mediaType } of onceEach(archive, candidates)) {
    const data = unpackEntry(archive, fullPath);
    if (data && data.length >= MIN_COVER_BYTES && isDrawable(data))
      return { data, ext: coverExtOfMediaType(mediaType) };
  }
  return undefined;
}
