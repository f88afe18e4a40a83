/*
 * Looks up a file's media type by the ending of its name, without reading its content.
 */
import { extname } from "node:path";

const MIME: Record<string, string> = {
  ".css": "text/css; charset=utf-8",
  ".gif": "image/gif",
  ".html": "text/html; charset=utf-8",
  ".jpeg": "image/jpeg",
  ".jpg": "image/jpeg",
  ".js": "text/javascript; charset=utf-8",
  ".json": "application/json",
  ".mjs": "text/javascript; charset=utf-8",
  ".mp3": "audio/mpeg",
  ".ogg": "audio/ogg",
  ".opus": "audio/ogg",
  ".png": "image/png",
  ".svg": "image/svg+xml",
  ".ttf": "font/ttf",
  ".txt": "text/plain; charset=utf-8",
  ".wasm": "application/wasm",
  ".wav": "audio/wav",
  ".webp": "image/webp",
  ".woff": "font/woff",
  ".woff2": "font/woff2",
};

/** The `Content-Type` of a file, told by its name. */
export function contentType(path: string): string {
  // Only the last ending counts, in either case: "A.PNG" is found as ".png". A name without an
  // ending, or with one that isn't listed, is given as plain bytes.
  return MIME[extname(path).toLowerCase()] ?? "application/octet-stream";
}
