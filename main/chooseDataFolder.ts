import { accessSync, chmodSync, constants, mkdirSync, statSync } from "node:fs";
import { join, resolve } from "node:path";
import { app, dialog } from "electron";
import { IS_DEV_CHANNEL } from "./releaseChannel.ts";

/** Settles where the program's data lie. This has to come first, since the single-instance lock lies there too. */
export function chooseDataFolder(): void {
  const named = app.commandLine.getSwitchValue("user-data-dir");
  if (named) app.setPath("userData", resolve(named));
  else if (IS_DEV_CHANNEL) app.setPath("userData", join(app.getPath("appData"), "corvane-dev"));
  const folder = app.getPath("userData");
  try {
    // Books, notes and the session are for the eyes of this user only.
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    accessSync(folder, constants.W_OK);
    // If root wrote in a folder of somebody else, its owner couldn't change these files, and could not even read the
    // browser's: the session would be lost.
    if (process.getuid?.() === 0 && statSync(folder).uid !== 0) {
      throw new Error(`${folder} belongs to another user. Start the program without "sudo".`);
    }
  } catch (error) {
    const reason = `The folder for its data can't be used: ${(error as Error).message}`;
    // Whoever starts the program from an icon sees no terminal.
    dialog.showErrorBox("The program can't start", reason);
    app.exit(1);
    return;
  }
  try {
    // Earlier versions didn't protect the folder.
    chmodSync(folder, 0o700);
  } catch {
    // Shared folders and drives of other systems let nobody change that, and can be used all the same.
  }
}
