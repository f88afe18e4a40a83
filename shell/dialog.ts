import { spawnSync } from "node:child_process";
import type { Dialog } from "electron";
import { isHeadless } from "./display.ts";

type Box = [command: string, args: string[]];

/** The system's own message boxes. Each desktop on Linux has one of them. */
function boxes(title: string, content: string): Box[] {
  if (process.platform === "darwin") {
    const script = ["on run argv", "display alert (item 1 of argv) message (item 2 of argv) as critical", "end run"];
    return [["osascript", [...script.flatMap((line) => ["-e", line]), title, content]]];
  }
  if (process.platform === "win32") {
    const script = "(New-Object -ComObject WScript.Shell).Popup($env:BOX_CONTENT, 0, $env:BOX_TITLE, 16)";
    return [["powershell", ["-NoProfile", "-Command", script]]];
  }
  return [
    ["zenity", ["--error", "--no-markup", "--width=480", `--title=${title}`, `--text=${content}`]],
    ["kdialog", ["--title", title, "--error", content]],
    ["xmessage", ["-center", "-title", title, content]],
    ["notify-send", ["--urgency=critical", title, content]],
  ];
}

/** May be called before the program is ready, and returns when the reader has closed the message. */
export const dialog: Pick<Dialog, "showErrorBox"> = {
  showErrorBox(title, content) {
    console.error(`${title}\n${content}`);
    if (isHeadless()) return;
    const env = { ...process.env, BOX_TITLE: title, BOX_CONTENT: content };
    // The first that is there.
    boxes(title, content).find(([command, args]) => !spawnSync(command, args, { env, stdio: "ignore" }).error);
  },
};
