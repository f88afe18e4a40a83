import { join } from "node:path";
import { findElectron, requireBrowser } from "./browsers.mjs";
import { projectNode, ROOT } from "./node24.mjs";

/**
 * The folder of compiled code, the same as in `shell/run.ts`. Naming it in the environment also covers the files that
 * are read before `run.ts` can name it.
 */
const COMPILE_CACHE = join(ROOT, "node_modules", ".cache", "shell");

/**
 * How the built program starts on this machine: in Electron, or else in an installed browser.
 * @param {string[]} args
 * @param {string} [folder] holds the program's `package.json`
 */
export function programCommand(args, folder = ROOT) {
  const electron = findElectron();
  if (electron) {
    const sandbox = process.platform === "linux" && process.getuid() === 0 ? ["--no-sandbox"] : [];
    return { command: electron, args: [...sandbox, folder, ...args], env: process.env };
  }
  requireBrowser();
  return {
    command: projectNode(),
    // The shell locks its data folder with the SQLite of Node, which is still marked as experimental.
    args: ["--disable-warning=ExperimentalWarning", join(ROOT, "shell", "run.ts"), folder, ...args],
    env: { ...process.env, NODE_COMPILE_CACHE: COMPILE_CACHE, SHELL_BROWSER: process.env.CORVANE_BROWSER },
  };
}
