import { readFile } from "node:fs/promises";
import { extname, join } from "node:path";
import { fileStream } from "../files/fileStream.ts";
import { findInside } from "../files/findInside.ts";
import { entryPage } from "./entryPage.ts";

const MIME: Record<string, string> = {
  ".css": "text/css; charset=utf-8",
  ".html": "text/html; charset=utf-8",
  ".jpg": "image/jpeg",
  ".js": "text/javascript; charset=utf-8",
  ".json": "application/json",
  ".mjs": "text/javascript; charset=utf-8",
  ".png": "image/png",
  ".svg": "image/svg+xml",
  ".ttf": "font/ttf",
  ".txt": "text/plain; charset=utf-8",
  ".wasm": "application/wasm",
  ".webp": "image/webp",
  ".woff": "font/woff",
  ".woff2": "font/woff2",
};

/**
 * The page can reach the whole database, so it runs the program's own scripts only, whatever a book's text or a link
 * may bring in. The tracker's host is a setting of the build; its script is pinned by a digest.
 */
const SCRIPT_SOURCES = ["'self'", "'wasm-unsafe-eval'", import.meta.env.VITE_ANALYTICS_HOST ?? ""];
const SECURITY_POLICY = `script-src ${SCRIPT_SOURCES.join(" ").trim()}; worker-src 'self' blob:; object-src 'none'; base-uri 'none'`;

/** Answers a request for the UI. Whatever names no file of its folder is a route, which the entry page takes up. */
export async function uiResponse(
  address: string,
  folder: string,
  backendOrigin: () => Promise<string | undefined>,
): Promise<Response> {
  const file = await findInside(folder, new URL(address).pathname);
  const entry = join(folder, "index.html");
  if (!file || file.path === entry) {
    const html = entryPage(await readFile(entry, "utf8"), await backendOrigin());
    return new Response(html, {
      headers: { "Content-Type": "text/html; charset=utf-8", "Content-Security-Policy": SECURITY_POLICY },
    });
  }
  const headers = {
    "Content-Type": MIME[extname(file.path).toLowerCase()] ?? "application/octet-stream",
    "Content-Length": String(file.size),
  };
  return new Response(fileStream(file.path, 0, file.size - 1), { headers });
}
