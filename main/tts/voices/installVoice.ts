import { mkdir, rm } from "node:fs/promises";
import { dirname } from "node:path";
import type { CatalogVoice, InstalledVoice } from "#bridge/CorvaneBridge.ts";
import { renameWhenFree } from "../../files/renameWhenFree.ts";
import { voiceDir, voiceDownloadDir } from "../../media/mediaPaths.ts";
import { SynthesisProcess } from "../engine/SynthesisProcess.ts";
import { downloadFile } from "./downloadFile.ts";

/** A text that makes the engine load the voice and use it. */
const TRIAL_TEXT = "a";

/**
 * Downloads a voice. What was installed under its name stays in use until the new files have spoken: a damaged model
 * would take the process down that speaks it.
 */
export async function installVoice(
  { files, ...voice }: CatalogVoice,
  onProgress: (done: number, total: number) => void,
): Promise<InstalledVoice> {
  const folder = voiceDownloadDir(voice.id);
  const bytes = files.reduce((sum, { size }) => sum + size, 0);
  // The catalog may know the size only roughly, or not at all.
  const total = bytes || 1;
  let done = 0;
  try {
    await rm(folder, { recursive: true, force: true });
    await mkdir(folder, { recursive: true });
    for (const file of files) {
      await downloadFile(file, folder, (received) => {
        done += received;
        onProgress(Math.min(done, bytes), total);
      });
    }
    await tryVoice(folder);
    await replaceFolder(voiceDir(voice.id), folder);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
  onProgress(total, total);
  return { ...voice, bytes };
}

async function tryVoice(folder: string): Promise<void> {
  const trial = new SynthesisProcess();
  try {
    await trial.synth(TRIAL_TEXT, folder);
  } catch (error) {
    throw new Error("the voice's files are damaged", { cause: error });
  } finally {
    trial.end();
  }
}

async function replaceFolder(target: string, replacement: string): Promise<void> {
  await mkdir(dirname(target), { recursive: true });
  await rm(target, { recursive: true, force: true });
  await renameWhenFree(replacement, target);
}
