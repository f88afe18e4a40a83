import { readFile } from "node:fs/promises";
import { isDrawable } from "#core/base/pictures/isDrawable.ts";
import { contentType } from "../files/contentType.ts";
import { fileStream } from "../files/fileStream.ts";
import { findInside } from "../files/findInside.ts";
import { mediaRoot } from "./mediaPaths.ts";

// The page has another origin than the media, so it needs this permission.
const ALLOW_PAGE = { "Access-Control-Allow-Origin": "*", "Cross-Origin-Resource-Policy": "cross-origin" };

/** Answers a request of the `media` scheme: a file of the media folder, or the part of it that is asked for. */
export async function mediaResponse(request: Request): Promise<Response> {
  const file = await findInside(mediaRoot(), new URL(request.url).pathname);
  if (!file || !(await canBeShown(file.path))) return new Response("not found", { status: 404, headers: ALLOW_PAGE });

  const { path, size } = file;
  const headers: Record<string, string> = {
    ...ALLOW_PAGE,
    // A page asks for leave before it sends a range like "the last 100 bytes", and to see which part it was given.
    "Access-Control-Allow-Headers": "Range",
    "Access-Control-Expose-Headers": "Accept-Ranges, Content-Range",
    "Content-Type": contentType(path),
    "Accept-Ranges": "bytes",
  };
  const range = parseRange(request.headers.get("Range") ?? "", size);
  if (!range) {
    headers["Content-Length"] = String(size);
    return new Response(fileStream(path, 0, size - 1), { status: 200, headers });
  }
  const { start, end } = range;
  headers["Content-Range"] = `bytes ${start}-${end}/${size}`;
  headers["Content-Length"] = String(end - start + 1);
  return new Response(fileStream(path, start, end), { status: 206, headers });
}

/** Covers come from books: one that stops the window would do so at every start. */
async function canBeShown(path: string): Promise<boolean> {
  return !contentType(path).startsWith("image/") || isDrawable(await readFile(path));
}

interface ByteRange {
  start: number;
  /** The last byte of the range, inclusive. */
  end: number;
}

/** The first range that a `Range` header asks for; nothing when the whole file is to be sent. */
export function parseRange(header: string, size: number): ByteRange | undefined {
  const match = /bytes=(\d*)-(\d*)/.exec(header);
  if (!match) return undefined;
  const [, first = "", last = ""] = match;
  const isSuffix = first === "" && last !== "";
  const start = isSuffix ? Math.max(0, size - Number(last)) : Number(first);
  const end = isSuffix || last === "" ? size - 1 : Math.min(Number(last), size - 1);
  return start > end || start >= size ? undefined : { start, end };
}
