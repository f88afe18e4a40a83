import { EventEmitter } from "node:events";
import { existsSync, mkdirSync } from "node:fs";
import { join, resolve } from "node:path";
import type { App, ProcessMetric } from "electron";
import { BrowserWindow } from "./BrowserWindow.ts";
import { findBrowser } from "./browser/findBrowser.mjs";
import type { Browser } from "./browser/launchBrowser.ts";
import { browserSwitches, commandLine } from "./commandLine.ts";
import { claimScheme } from "./externalPrograms.ts";
import { type FolderName, systemFolder } from "./folders.ts";
import { closeWindows, runningBrowser, startBrowser } from "./host.ts";
import { takeInstanceLock } from "./instanceLock.ts";
import { allMessagesTaken } from "./ipcMain.ts";
import { emitEvent } from "./ShellEvent.ts";

const QUIT_PATIENCE_MS = 5000;

type Offered =
  | "getName"
  | "getVersion"
  | "isPackaged"
  | "quit"
  | "exit"
  | "requestSingleInstanceLock"
  | "setAsDefaultProtocolClient"
  | "setPath"
  | "whenReady";

class ShellApp extends EventEmitter implements Pick<App, Offered> {
  readonly isPackaged = false;
  readonly commandLine = commandLine;
  readonly #folders = new Map<string, string>();
  readonly #ready = Promise.withResolvers<void>();
  readonly #startedAt = Date.now();
  #manifest = { name: "", productName: "", version: "" };
  #quitting = false;

  /** Takes name and version from the program's `package.json`. */
  describe(manifest: object): void {
    Object.assign(this.#manifest, manifest);
    const folder = commandLine.getSwitchValue("user-data-dir");
    if (folder) this.setPath("userData", resolve(folder));
  }

  /** Called when the program's main script has run. */
  becomeReady(): void {
    if (this.#quitting) return;
    this.#launch();
    this.#ready.resolve();
    emitEvent(this, "ready");
  }

  getVersion = () => this.#manifest.version;
  getName = () => this.#manifest.productName || this.#manifest.name;
  whenReady = () => this.#ready.promise;

  getPath(name: FolderName): string {
    const set = this.#folders.get(name);
    if (set) return set;
    return name === "userData" ? join(this.getPath("appData"), this.getName()) : systemFolder(name);
  }

  setPath(name: string, path: string): void {
    this.#folders.set(name, path);
  }

  requestSingleInstanceLock(): boolean {
    const launch = { argv: process.argv, workingDirectory: process.cwd() };
    const isFirst = takeInstanceLock(this.getPath("userData"), launch, ({ argv, workingDirectory }) => {
      emitEvent(this, "second-instance", {}, argv, workingDirectory, undefined);
      this.activate();
    });
    // The browser takes longest to start, so it is launched as soon as it is certain that one is needed, and where its
    // data lie.
    if (isFirst) this.#launch();
    return isFirst;
  }

  /** Tells the program that the user wants to see it. On macOS it runs on without a window. */
  activate(): void {
    if (BrowserWindow.getAllWindows().length === 0) emitEvent(this, "activate", {}, false);
  }

  setAsDefaultProtocolClient(scheme: string, path = process.execPath, args: string[] = []): boolean {
    const loader = path === process.execPath ? [join(import.meta.dirname, "run.ts")] : [];
    return claimScheme(scheme, this.getName(), [path, ...loader, ...args]);
  }

  getAppMetrics(): Pick<ProcessMetric, "pid" | "type" | "creationTime">[] {
    return [{ pid: process.pid, type: "Browser", creationTime: this.#startedAt }];
  }

  quit(): void {
    if (this.#quitting || !emitEvent(this, "before-quit")) return;
    this.#quitting = true;
    void this.#end();
  }

  exit(code = 0): void {
    this.#quitting = true;
    process.exit(code);
  }

  #launch(): void {
    if (runningBrowser()) return;
    const userData = this.getPath("userData");
    mkdirSync(userData, { recursive: true });
    const launch = startBrowser({
      name: this.getName(),
      executable: browserProgram(),
      profile: join(userData, "browser"),
      headless: isHeadless(),
      switches: browserSwitches(),
      onActivate: () => this.activate(),
    });
    launch
      .then((browser) => browser.ended.then(() => this.#browserEnded(browser)))
      .catch((error: unknown) => {
        // Without a window, the program would only stand in the way of the next start.
        console.error(`The browser could not be started: ${error}`);
        this.exit(1);
      });
  }

  /** Ends the program with its browser. Closing the last window ends the browser, except on macOS. */
  #browserEnded({ process: child }: Browser): void {
    if (this.#quitting) return;
    if (child.exitCode !== 0) {
      const reason =
        child.pid === undefined ? "could not be started" : `ended with ${child.signalCode ?? child.exitCode}`;
      console.error(`The browser ${reason}: ${child.spawnfile}`);
      process.exitCode = 1;
    }
    this.quit();
  }

  async #end(): Promise<void> {
    const browser = await runningBrowser();
    if (browser) {
      const tooLong = setTimeout(() => browser.process.kill("SIGKILL"), QUIT_PATIENCE_MS);
      // The pages are closed first, since they may still store something then. The browser's own end would give them no
      // time.
      await Promise.race([closeWindows(browser), browser.ended]);
      browser.devTools.tell("Browser.close");
      await browser.ended;
      await allMessagesTaken();
      clearTimeout(tooLong);
    }
    try {
      emitEvent(this, "will-quit");
      emitEvent(this, "quit", {}, 0);
    } catch (error) {
      // The program ends all the same. Without a window, it would only stand in the way of the next start.
      console.error("Uncaught while the program ended:", error);
    }
    process.exit();
  }

  /** Called when the last window is closed. */
  windowsClosed(): void {
    if (this.#quitting) return;
    if (this.listenerCount("window-all-closed") > 0) this.emit("window-all-closed");
    else this.quit();
  }
}

/** The browser to use. A program that is started by a link gets no `SHELL_BROWSER`, so one is also looked for. */
export function browserProgram(): string {
  return process.env.SHELL_BROWSER || findBrowser() || "chromium";
}

export function isHeadless(): boolean {
  if (commandLine.hasSwitch("headless")) return true;
  if (process.platform !== "linux" || hasDisplay()) return false;
  console.log("No display here: running without a visible window.");
  return true;
}

function hasDisplay(): boolean {
  const { DISPLAY = "", WAYLAND_DISPLAY } = process.env;
  // The variable may name a local display that doesn't exist any more.
  const local = /^:(\d+)/.exec(DISPLAY)?.[1];
  return Boolean(WAYLAND_DISPLAY) || (local ? existsSync(`/tmp/.X11-unix/X${local}`) : DISPLAY !== "");
}

export const app = new ShellApp();

BrowserWindow.onAllClosed = () => app.windowsClosed();
