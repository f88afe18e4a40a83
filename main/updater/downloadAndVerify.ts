/*
 * Streams an update into a fresh temporary folder and gives out its path only once the digest
 * matches. One abort controller ties the caller's cancel and the stall timer to the request and
 * the pipeline, so either ends the transfer. A failure removes the folder; after a success it
 * belongs to the caller, who checks the file again before use and removes it with the functions
 * exported here.
 */
import { createHash } from "node:crypto";
import { createReadStream, createWriteStream } from "node:fs";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { UpdateManifest } from "#bridge/CorvaneBridge.ts";
import { boundedTo } from "../files/boundedTo.ts";
import { fetchFollowing } from "./updateHost.ts";

const CANCELLED = "updater: cancelled";
/** After this time without data, a connection counts as dead. */
const STALLED_MS = 60_000;
const MAX_BYTES = 2 ** 30;
const EXTENSIONS: Partial<Record<NodeJS.Platform, string>> = { win32: "exe", linux: "AppImage" };

/** A download under way. */
export interface Download {
  /** The verified file, in a folder of its own that nobody else can write to. */
  file: Promise<string>;
  cancel(): void;
}

export function downloadAndVerify(manifest: UpdateManifest, onPercent: (percent: number) => void): Download {
  const controller = new AbortController();
  return { file: run(manifest, onPercent, controller), cancel: () => controller.abort(new Error(CANCELLED)) };
}

async function run(
  { url, sha512 }: UpdateManifest,
  onPercent: (percent: number) => void,
  controller: AbortController,
): Promise<string> {
  const { signal } = controller;
  const folder = await mkdtemp(join(tmpdir(), "corvane-update-"));
  const file = join(folder, `corvane-update.${EXTENSIONS[process.platform] ?? "zip"}`);
  // Armed before the request, so that waiting for the first answer counts as well. Each chunk sets
  // it back.
  const stalled = setTimeout(() => controller.abort(new Error("updater: the download stands still")), STALLED_MS);
  try {
    const response = await fetchFollowing(url, signal);
    if (!response.ok || !response.body) {
      throw new Error(`updater: download failed (${response.status}) for ${response.url}`);
    }
    const total = Number(response.headers.get("Content-Length") ?? 0);
    let received = 0;
    // At -1, a first 0 percent is still reported. Without a known length it stays -1, and only the
    // closing 100 is told.
    let told = -1;
    const counted = async function* (chunks: AsyncIterable<Uint8Array>) {
      for await (const chunk of chunks) {
        stalled.refresh();
        received += chunk.length;
        const percent = total > 0 ? Math.round((received / total) * 100) : told;
        if (percent !== told) onPercent(percent);
        told = percent;
        yield chunk;
      }
    };
    const target = createWriteStream(file, { mode: 0o600 });
    // Resolves only when the target has finished, so the digest is taken from the complete file.
    await pipeline(Readable.fromWeb(response.body as never), boundedTo(MAX_BYTES), counted, target, { signal });
    await checkDigest(file, sha512);
    if (told !== 100) onPercent(100);
    return file;
  } catch (error) {
    await removeDownload(file);
    // An abort may surface as some stream error; the signal's reason tells whether it was a cancel
    // or a standstill.
    throw signal.aborted ? signal.reason : error;
  } finally {
    clearTimeout(stalled);
  }
}

/** Checks a downloaded file again before it is run, since it may have lain on the disk for a while. */
export async function checkDigest(file: string, sha512: string): Promise<void> {
  const hash = createHash("sha512");
  await pipeline(createReadStream(file), hash);
  // The hash comes in lower case, so the expected digest must too; checkManifest sees to that.
  if (hash.digest("hex") !== sha512) throw new Error("updater: sha512 mismatch — download corrupt or tampered");
}

/**
 * Deletes the folder around the file with all it holds, so the path must lie in a folder of its
 * own.
 */
export async function removeDownload(file: string): Promise<void> {
  await rm(dirname(file), { recursive: true, force: true });
}
