/*
 * Answers the page's requests about voices and audiobooks, and sends progress to the page that
 * asked. Bakes, deletions and renames go through `runAlone`, which first ends the work that
 * overlaps with them. Installations, bakes and renames also await `beforeMakingFiles`: it keeps a
 * new cleaning of leftovers from starting and waits for one under way, which could otherwise
 * delete files that have no row yet.
 */
import { existsSync } from "node:fs";
import { rm } from "node:fs/promises";
import type { WebContents } from "electron";
import type { InstalledVoice } from "#bridge/CorvaneBridge.ts";
import { plainName } from "../files/plainName.ts";
import { renameWhenFree } from "../files/renameWhenFree.ts";
import { handleChannel } from "../ipc/handleChannel.ts";
import { pushEvent } from "../ipc/pushEvent.ts";
import { mainLogger } from "../log/mainLogger.ts";
import { bookAudioDir, voiceDir } from "../media/mediaPaths.ts";
import { synth } from "./engine/synth.ts";
import { deleteAudiobook, prebake } from "./prebake.ts";
import { removeLeftovers } from "./removeLeftovers.ts";
import { cancelWork, runAlone } from "./runAlone.ts";
import { installVoice } from "./voices/installVoice.ts";
import { fetchCatalog } from "./voices/voiceCatalog.ts";
import { wavFromChunks } from "./wavFromChunks.ts";

/**
 * Installations under way, by voice id. Requests for the same voice share one promise.
 */
const installs = new Map<string, Promise<InstalledVoice>>();
/** Whether voices or audiobooks were made since the program started. Their files may have no rows yet. */
let hasMadeFiles = false;
/**
 * Resolved from the start, so that nobody waits when no cleaning was asked for.
 */
let cleaning = Promise.resolve();

export function registerTtsHandlers(): void {
  handleChannel("tts:listCatalog", fetchCatalog);

  handleChannel("tts:installVoice", (event, voiceId) => {
    const install = installs.get(plainName(voiceId)) ?? installFromCatalog(voiceId, event.sender);
    installs.set(voiceId, install);
    const forget = () => installs.delete(voiceId);
    // Success and failure both clear the entry, so a failed installation can be tried again. The
    // second handler also keeps this branch from rejecting unhandled; the caller still gets the
    // error from `install`.
    install.then(forget, forget);
    return install;
  });

  handleChannel("tts:removeVoice", async (_event, voiceId) => {
    const folder = voiceDir(voiceId);
    // An installation that finished after the deletion would bring the folder back. Whether it
    // fails doesn't matter here.
    await installs.get(voiceId)?.catch(() => {});
    // A key with just a voice overlaps with the bakes of every book in that voice.
    await runAlone({ voiceId }, () => rm(folder, { recursive: true, force: true }));
  });

  handleChannel("tts:previewVoice", async (_event, voiceId, text) => {
    const { pcm, sampleRate } = await synth(text, voiceDir(voiceId));
    return wavFromChunks([pcm], sampleRate);
  });

  handleChannel("tts:prebake", async ({ sender }, bookId, voiceId, contentHash, sentences, bakedChapterIds = []) => {
    const key = audiobookKey(bookId, voiceId, contentHash);
    // The work ends with its document: the next one doesn't know of it and would not store its chapters.
    const cancel = () => void cancelWork(key);
    sender.once("did-navigate", cancel);
    try {
      return await runAlone(key, async (signal) => {
        await beforeMakingFiles();
        return prebake(
          bookId,
          voiceId,
          contentHash,
          sentences,
          bakedChapterIds,
          (progress) => pushEvent(sender, "tts:prebakeProgress", { bookId, voiceId, ...progress }),
          (chapter) => pushEvent(sender, "tts:chapterReady", { ...key, ...chapter }),
          signal,
        );
      });
    } finally {
      // A listener that stayed would let a later navigation cancel a newer bake of the same
      // audiobook.
      sender.off("did-navigate", cancel);
    }
  });

  handleChannel("tts:cancelPrebake", (_event, bookId, voiceId, contentHash) => {
    // Not awaited: the answer comes at once, and the bake's own request rejects when it ends.
    void cancelWork(audiobookKey(bookId, voiceId, contentHash));
  });

  handleChannel("tts:deleteAudiobook", (_event, bookId, voiceId, contentHash) =>
    runAlone(audiobookKey(bookId, voiceId, contentHash), () => deleteAudiobook(bookId, voiceId, contentHash)),
  );

  handleChannel("tts:renameBook", (_event, bookId, newId) => {
    // Both ids are checked before `runAlone`, so a refused one cancels no work.
    const [from, to] = [bookAudioDir(bookId), bookAudioDir(newId)];
    return runAlone({ bookId }, async () => {
      await beforeMakingFiles();
      await renameIfThere(from, to);
    });
  });

  handleChannel("tts:removeLeftovers", (_event, voiceIds, audiobooks) => {
    if (!hasMadeFiles) cleaning = removeLeftovers(voiceIds, audiobooks).catch(logFailure);
    return cleaning;
  });
}

function beforeMakingFiles(): Promise<void> {
  // Set before the wait, so that no new cleaning can begin in the meantime.
  hasMadeFiles = true;
  return cleaning;
}

function logFailure(error: unknown): void {
  mainLogger.warn("[tts] leftovers stay", error);
}

async function renameIfThere(from: string, to: string): Promise<void> {
  if (existsSync(from)) await renameWhenFree(from, to);
}

async function installFromCatalog(voiceId: string, page: WebContents): Promise<InstalledVoice> {
  await beforeMakingFiles();
  const voice = (await fetchCatalog()).find(({ id }) => id === voiceId);
  if (!voice) throw new Error(`unknown voice: ${voiceId}`);
  return installVoice(voice, (done, total) => pushEvent(page, "tts:installProgress", { voiceId, done, total }));
}

function audiobookKey(bookId: string, voiceId: string, contentHash: string) {
  return { bookId: plainName(bookId), voiceId: plainName(voiceId), contentHash: plainName(contentHash) };
}
