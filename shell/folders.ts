import { readFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";

export type FolderName = "appData" | "userData" | "downloads";

/** The folder that the operating system has for such files, as Electron finds it. */
export function systemFolder(name: Exclude<FolderName, "userData">): string {
  switch (name) {
    case "appData":
      if (process.platform === "darwin") return join(homedir(), "Library", "Application Support");
      if (process.platform === "win32") return process.env.APPDATA ?? join(homedir(), "AppData", "Roaming");
      return configFolder();
    case "downloads":
      return (process.platform === "linux" && userFolder("DOWNLOAD")) || join(homedir(), "Downloads");
  }
}

function configFolder(): string {
  return process.env.XDG_CONFIG_HOME || join(homedir(), ".config");
}

/** Linux desktops let the user name these folders, in a file of lines like `XDG_DOWNLOAD_DIR="$HOME/Downloads"`. */
function userFolder(kind: string): string | undefined {
  let settings: string;
  try {
    settings = readFileSync(join(configFolder(), "user-dirs.dirs"), "utf8");
  } catch {
    return undefined;
  }
  return new RegExp(`^XDG_${kind}_DIR="(.+)"$`, "m").exec(settings)?.[1]?.replace("$HOME", homedir());
}
