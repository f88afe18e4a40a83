import { createHash } from "node:crypto";
import { createWriteStream } from "node:fs";
import { rm } from "node:fs/promises";
import { join } from "node:path";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { ReadableStream } from "node:stream/web";
import type { CatalogVoiceFile } from "#bridge/CorvaneBridge.ts";
import { boundedTo } from "../../files/boundedTo.ts";
import { plainName } from "../../files/plainName.ts";
import { renameWhenFree } from "../../files/renameWhenFree.ts";

/** The largest file that is accepted. The largest voices are a fifth of it. */
const MAX_FILE_BYTES = 512 * 2 ** 20;

/** After this time without data, a connection counts as dead. */
const STALLED_MS = 60_000;

/** Fetches a file of a voice into a folder, where it gets its name only when it is whole. */
export async function downloadFile(
  file: CatalogVoiceFile,
  folder: string,
  onChunk: (bytes: number) => void,
): Promise<void> {
  const controller = new AbortController();
  const stalled = setTimeout(() => controller.abort(new Error("the connection stands still")), STALLED_MS);
  try {
    await receive(file, folder, controller.signal, (bytes) => {
      stalled.refresh();
      onChunk(bytes);
    });
  } finally {
    clearTimeout(stalled);
  }
}

async function receive(
  { path, url, md5 }: CatalogVoiceFile,
  folder: string,
  signal: AbortSignal,
  onChunk: (bytes: number) => void,
): Promise<void> {
  const response = await fetch(url, { signal });
  if (!response.ok || !response.body) throw new Error(`download failed: ${url} (${response.status})`);
  const part = join(folder, `${plainName(path)}.part`);
  const digest = createHash("md5");
  let received = 0;
  await pipeline(
    Readable.fromWeb(response.body as ReadableStream<Uint8Array>),
    boundedTo(MAX_FILE_BYTES),
    // The bytes are counted on their way to the file, so that what is counted is what is written.
    async function* (chunks: AsyncIterable<Uint8Array>) {
      for await (const chunk of chunks) {
        digest.update(chunk);
        received += chunk.length;
        onChunk(chunk.length);
        yield chunk;
      }
    },
    createWriteStream(part),
  ).catch((error: Error) => {
    // Node's own message for a broken connection is only "terminated".
    throw new Error(`download interrupted: ${url} (${error.message})`, { cause: error });
  });
  const expected = expectedLength(response);
  if (expected !== undefined && received !== expected) {
    throw new Error(`download incomplete: ${url} (${received} of ${expected} bytes)`);
  }
  if (md5 && digest.digest("hex") !== md5) {
    await rm(part);
    throw new Error(`md5 mismatch for ${path}`);
  }
  await renameWhenFree(part, join(folder, path));
}

function expectedLength({ headers }: Response): number | undefined {
  const length = headers.get("content-length");
  // For a compressed answer, the header counts the compressed bytes.
  return length === null || headers.has("content-encoding") ? undefined : Number(length);
}
