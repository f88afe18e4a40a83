import { writeFileSync } from "node:fs";

/** What the script notes in `PATH.started`. */
export interface Started {
  pid: number;
  args: string[];
  colours: string | undefined;
  /** Whether it is steered through real pipes, and not through what Node calls so. */
  hasPipes: boolean;
}

/**
 * Writes a program that starts like a browser: it notes how it was started, says its version, has a window, and ends
 * when it is told to or when nobody is there any more. Then it writes `PATH.ended`.
 */
export function writeBrowser(path: string, version = 156): string {
  const source = `
    const fs = require("fs");
    const { GTK_THEME: colours } = process.env;
    const hasPipes = [3, 4].every((fd) => fs.fstatSync(fd).isFIFO());
    fs.writeFileSync("${path}.started", JSON.stringify({ pid: process.pid, args: process.argv.slice(1), colours, hasPipes }));
    const end = () => { fs.writeFileSync("${path}.ended", ""); process.exit(); };
    const say = (message) => fs.write(4, JSON.stringify(message) + "\\0", () => {});
    let rest = "";
    fs.createReadStream("", { fd: 3, encoding: "utf8" }).on("error", () => {}).on("close", end).on("data", (text) => {
      const messages = (rest + text).split("\\0");
      rest = messages.pop();
      for (const { id, method } of messages.map((message) => JSON.parse(message))) {
        if (method === "Browser.close") end();
        say({ id, result: method === "Browser.getVersion" ? { userAgent: "Chrome/${version}.0" } : {} });
        if (method === "Target.setDiscoverTargets") {
          say({ method: "Target.targetCreated", params: { targetInfo: { type: "page" } } });
        }
      }
    });`;
  return writeScript(path, `exec "${process.execPath}" -e '${source}' -- "$@"`);
}

export function writeScript(path: string, script: string): string {
  writeFileSync(path, `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  return path;
}
