/*
 * Fetches web addresses with the global `fetch` and answers `file:` addresses from the disk, with
 * a type chosen by the file's extension.
 */
import { openAsBlob } from "node:fs";
import { extname } from "node:path";
import { fileURLToPath } from "node:url";

/**
 * Keys are in lower case because the extension is lowered before the lookup: `Photo.JPG` gives
 * `.jpg` and so `image/jpeg`. An extension that isn't listed becomes `application/octet-stream`.
 */
const TYPES: Record<string, string> = {
  ".css": "text/css",
  ".gif": "image/gif",
  ".html": "text/html",
  ".jpeg": "image/jpeg",
  ".jpg": "image/jpeg",
  ".js": "text/javascript",
  ".json": "application/json",
  ".mjs": "text/javascript",
  ".mp3": "audio/mpeg",
  ".png": "image/png",
  ".svg": "image/svg+xml",
  ".txt": "text/plain",
  ".wasm": "application/wasm",
  ".wav": "audio/wav",
  ".webp": "image/webp",
  ".woff2": "font/woff2",
};

export const net = {
  /** As everywhere, and files too: they are read as they are sent. */
  async fetch(input: string | Request, init?: RequestInit): Promise<Response> {
    const url = typeof input === "string" ? input : input.url;
    if (!url.startsWith("file:")) return fetch(input, init);
    const path = fileURLToPath(url);
    const file = await openAsBlob(path, { type: TYPES[extname(path).toLowerCase()] ?? "application/octet-stream" });
    // `Response` takes the content type from the blob, but doesn't set the length by itself.
    return new Response(file, { headers: { "Content-Length": `${file.size}` } });
  },
};
