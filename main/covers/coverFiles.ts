import { mkdirSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { plainName } from "../files/plainName.ts";
import { mediaRoot } from "../media/mediaPaths.ts";

const COVER_EXTENSIONS = ["jpg", "jpeg", "png", "gif", "webp", "svg"];

/** Writes a book's cover and gives the reference that the database keeps in place of the image. */
export function saveCover(bookId: string, bytes: Uint8Array, ext: string): string {
  const path = coverPath(bookId, ext);
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, bytes);
  return coverUrl(bookId, ext);
}

export function deleteCover(bookId: string): void {
  for (const path of coverCandidates(bookId)) rmSync(path, { force: true });
}

export function coverPath(bookId: string, ext: string): string {
  return join(mediaRoot(), "covers", `${plainName(bookId)}.${safeExt(ext)}`);
}

export function coverUrl(bookId: string, ext: string): string {
  // The fixed host keeps the scheme from taking the first folder for one.
  return `media://corvane/covers/${encodeURIComponent(`${plainName(bookId)}.${safeExt(ext)}`)}`;
}

export function coverCandidates(bookId: string): string[] {
  return COVER_EXTENSIONS.map((ext) => coverPath(bookId, ext));
}

function safeExt(ext: string): string {
  return ext.replace(/[^a-z\d]/gi, "").toLowerCase() || "jpg";
}
