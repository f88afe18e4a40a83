import { readdir, rm } from "node:fs/promises";
import { join, sep } from "node:path";
import type { AudiobookKey } from "#bridge/CorvaneBridge.ts";
import { audiobookDir, mediaRoot, voiceDir } from "../media/mediaPaths.ts";

/**
 * Removes what was left by a program that ended while it installed a voice or made an audiobook. `voiceIds` and
 * `audiobooks` are those that have a row: nobody else would ever find, or miss, the rest.
 */
export async function removeLeftovers(voiceIds: readonly string[], audiobooks: readonly AudiobookKey[]): Promise<void> {
  const known = [
    ...voiceIds.map(voiceDir),
    ...audiobooks.map(({ bookId, voiceId, contentHash }) => audiobookDir(bookId, voiceId, contentHash)),
  ];
  for (const name of ["tts-downloads", "tts-voices", "audiobooks"]) {
    await removeUnknown(
      join(mediaRoot(), name),
      known.map((path) => path.normalize()),
    );
  }
}

async function removeUnknown(folder: string, known: readonly string[]): Promise<void> {
  for (const name of await namesIn(folder)) {
    const path = join(folder, name);
    // Some systems give an accented name in another Unicode form than it was written in.
    const written = path.normalize();
    const within = known.filter((one) => one === written || one.startsWith(written + sep));
    if (within.length === 0) await rm(path, { recursive: true, force: true });
    else if (within.includes(written)) await removeParts(path);
    else await removeUnknown(path, within);
  }
}

async function removeParts(folder: string): Promise<void> {
  const parts = (await namesIn(folder)).filter((name) => name.endsWith(".part"));
  for (const name of parts) await rm(join(folder, name), { force: true });
}

/** The names in a folder; none if it doesn't exist. */
function namesIn(folder: string): Promise<string[]> {
  return readdir(folder).catch(() => []);
}
