import { app, BrowserWindow } from "electron";
import type { UpdateManifest } from "#bridge/CorvaneBridge.ts";
import { handleChannel } from "../ipc/handleChannel.ts";
import { pushEvent } from "../ipc/pushEvent.ts";
import { checkDigest, type Download, downloadAndVerify, removeDownload } from "./downloadAndVerify.ts";
import { installUpdate } from "./installUpdate.ts";
import { semverGt } from "./semverGt.ts";
import { fetchManifest } from "./updateHost.ts";

/**
 * Answers the page's requests for updates. The page can't choose a file: what is fetched and run comes from the last
 * check and the last verified download.
 */
export function registerUpdaterHandlers(): void {
  let checked: UpdateManifest | undefined;
  let running: Download | undefined;
  let downloaded: { file: string; sha512: string } | undefined;

  const forgetDownload = async () => {
    const { file } = downloaded ?? {};
    downloaded = undefined;
    if (file) await removeDownload(file);
  };

  /** Whether this version was downloaded and its file is still unchanged. */
  const isDownloaded = async (sha512: string) =>
    downloaded?.sha512 === sha512 &&
    checkDigest(downloaded.file, sha512).then(
      () => true,
      () => false,
    );

  handleChannel("updater:check", async () => {
    const manifest = await fetchManifest();
    checked = manifest;
    await forgetDownload();
    return { available: semverGt(manifest.version, app.getVersion()), ...manifest };
  });

  handleChannel("updater:download", async () => {
    const wanted = checked;
    if (!wanted) throw new Error("updater: check before download");
    // The update may have been downloaded before, while the reader had left the settings.
    if (await isDownloaded(wanted.sha512)) return;
    if (running) throw new Error("updater: a download is running already");
    running = downloadAndVerify(wanted, (percent) => {
      for (const { webContents } of BrowserWindow.getAllWindows()) {
        pushEvent(webContents, "updater:progress", { percent });
      }
    });
    try {
      const file = await running.file;
      await forgetDownload();
      downloaded = { file, sha512: wanted.sha512 };
    } finally {
      running = undefined;
    }
  });

  handleChannel("updater:cancel", () => running?.cancel());

  handleChannel("updater:install", async () => {
    if (!downloaded) throw new Error("updater: download before install");
    await checkDigest(downloaded.file, downloaded.sha512);
    await installUpdate(downloaded.file);
    app.quit();
  });
}
