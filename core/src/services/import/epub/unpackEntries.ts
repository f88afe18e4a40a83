import { unzipSync } from "fflate";
import { UnpackedTooLargeError } from "../importErrors.ts";

/** More than any book of the largest accepted size unpacks to. */
const MAX_UNPACKED_BYTES = 256 * 1024 * 1024;

export type Entries = Record<string, Uint8Array<ArrayBuffer> | undefined>;

/** Throws when the archive is damaged as a whole, or would fill the memory. */
export function checkArchive(archive: Uint8Array): void {
  let unpackedBytes = 0;
  unzipSync(archive, {
    filter({ originalSize }) {
      unpackedBytes += originalSize;
      return false;
    },
  });
  if (unpackedBytes > MAX_UNPACKED_BYTES) {
    throw new UnpackedTooLargeError(`epub: unpacks to ${unpackedBytes} bytes`);
  }
}

/** The entries that exist and can be read. */
export function unpackEntries(archive: Uint8Array, paths: readonly string[]): Entries {
  const wanted = new Set(paths);
  try {
    return unzipSync(archive, { filter: ({ name }) => wanted.has(name) }) as Entries;
  } catch {
    // One damaged entry fails all that are unpacked together.
    if (wanted.size < 2) return {};
    return Object.assign({}, ...[...wanted].map((path) => unpackEntries(archive, [path])));
  }
}
