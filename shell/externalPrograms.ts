import { spawn } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import type { Shell } from "electron";

/**
 * How long the system's opener is waited for. If it has to start a browser first, it may run until the user closes
 * that.
 */
const OPENER_PATIENCE_MS = 2000;

const OPENERS: Partial<Record<NodeJS.Platform, [string, ...string[]]>> = {
  darwin: ["open"],
  win32: ["rundll32", "url.dll,FileProtocolHandler"],
};

export const shell: Pick<Shell, "openExternal"> = {
  openExternal: (url) => {
    const [command, ...args] = OPENERS[process.platform] ?? ["xdg-open"];
    return new Promise((resolve, reject) => {
      const opener = spawn(command, [...args, url], { detached: true, stdio: "ignore" });
      opener.once("error", reject);
      opener.once("exit", (code) => (code ? reject(new Error(`${command} ended with code ${code}`)) : resolve()));
      setTimeout(resolve, OPENER_PATIENCE_MS).unref();
      opener.unref();
    });
  },
};

/**
 * Makes a command the system's opener for addresses of a scheme. macOS knows only installed programs as such, which
 * this one is not.
 */
export function claimScheme(scheme: string, name: string, command: string[]): boolean {
  if (process.platform === "win32") return claimOnWindows(scheme, command);
  return process.platform === "linux" && claimOnLinux(scheme, name, command);
}

function claimOnLinux(scheme: string, name: string, command: string[]): boolean {
  const folder = join(process.env.XDG_DATA_HOME || join(homedir(), ".local", "share"), "applications");
  const file = `${name}-${scheme}.desktop`;
  const path = join(folder, file);
  const exec = command.map((part) => `"${part.replace(/(["`$\\])/g, "\\$1").replaceAll("%", "%%")}"`).join(" ");
  const entry = `[Desktop Entry]
Type=Application
Name=${name}
NoDisplay=true
Exec=${exec} %u
MimeType=x-scheme-handler/${scheme};
`;
  if (existsSync(path) && readFileSync(path, "utf8") === entry) return true;
  try {
    mkdirSync(folder, { recursive: true });
    writeFileSync(path, entry);
  } catch {
    return false;
  }
  run("xdg-mime", ["default", file, `x-scheme-handler/${scheme}`]);
  return true;
}

function claimOnWindows(scheme: string, command: string[]): boolean {
  const key = `HKCU\\Software\\Classes\\${scheme}`;
  run("reg", ["add", key, "/v", "URL Protocol", "/d", "", "/f"]);
  run("reg", [
    "add",
    `${key}\\shell\\open\\command`,
    "/ve",
    "/d",
    `${command.map((part) => `"${part}"`).join(" ")} "%1"`,
    "/f",
  ]);
  return true;
}

/** Runs a command without waiting for it. A desktop that lacks it has no openers to register with. */
function run(command: string, args: string[]): void {
  spawn(command, args, { stdio: "ignore" }).on("error", () => {});
}
