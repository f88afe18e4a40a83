// This file is plain JavaScript, since scripts that run under any Node use it, too.
import { accessSync, constants, statSync } from "node:fs";
import { homedir } from "node:os";
import { delimiter, join } from "node:path";

/** Finds an installed browser of the Chromium family. */
export function findBrowser() {
  return candidates().find(isProgram);
}

export function isProgram(path) {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}

function candidates() {
  if (process.platform === "darwin") {
    const programs = ["Google Chrome", "Chromium", "Microsoft Edge"].map(
      (name) => `${name}.app/Contents/MacOS/${name}`,
    );
    return ["/Applications", join(homedir(), "Applications")].flatMap((folder) =>
      programs.map((it) => join(folder, it)),
    );
  }
  if (process.platform === "win32") {
    const folders = [process.env.PROGRAMFILES, process.env["PROGRAMFILES(X86)"], process.env.LOCALAPPDATA];
    const programs = ["Google/Chrome/Application/chrome.exe", "Chromium/Application/chrome.exe"];
    return folders
      .filter(Boolean)
      .flatMap((folder) => [...programs, "Microsoft/Edge/Application/msedge.exe"].map((it) => join(folder, it)));
  }
  const commands = ["google-chrome-stable", "google-chrome", "chromium", "chromium-browser", "microsoft-edge-stable"];
  const folders = (process.env.PATH ?? "").split(delimiter);
  // Debian's command is a script that adds switches for browsing and takes its time.
  return ["/usr/lib/chromium/chromium", ...commands.flatMap((name) => folders.map((folder) => join(folder, name)))];
}
