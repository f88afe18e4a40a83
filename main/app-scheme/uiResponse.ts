import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { contentType } from "../files/contentType.ts";
import { fileStream } from "../files/fileStream.ts";
import { findInside } from "../files/findInside.ts";
import { entryPage } from "./entryPage.ts";

/**
 * The sources from which the page may run scripts. It can reach the whole database, so whatever a book's text or a link
 * brings in must not run. The tracker's host is a setting of the build; its script is pinned by a digest.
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
      headers: {
        "Content-Type": "text/html; charset=utf-8",
        "Content-Security-Policy": SECURITY_POLICY,
      },
    });
  }
  const headers = {
    "Content-Type": contentType(file.path),
    "Content-Length": String(file.size),
  };
  return new Response(fileStream(file.path, 0, file.size - 1), { headers });
}
