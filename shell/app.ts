import { EventEmitter } from "node:events";
import { mkdirSync } from "node:fs";
import { join, resolve } from "node:path";
import type { App, ProcessMetric } from "electron";
import { BrowserWindow } from "./BrowserWindow.ts";
import { installedBrowsers } from "./browser/installedBrowsers.mjs";
import type { Browser } from "./browser/launchBrowser.ts";
import { browserSwitches, commandLine } from "./commandLine.ts";
import { dialog } from "./dialog.ts";
import { isHeadless } from "./display.ts";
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
  #launched = false;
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
    if (this.#launched) return;
    this.#launched = true;
    const userData = this.getPath("userData");
    mkdirSync(userData, { recursive: true });
    const headless = isHeadless();
    if (headless && !commandLine.hasSwitch("headless")) {
      console.log("No display here: running without a visible window.");
    }
    const launch = startBrowser({
      name: this.getName(),
      // A program that is started by a link gets no environment of its own.
      browsers: process.env.SHELL_BROWSER ? [process.env.SHELL_BROWSER] : installedBrowsers(),
      profile: join(userData, "browser"),
      headless,
      switches: browserSwitches(),
      onActivate: () => this.activate(),
    });
    launch
      .then((browser) => browser.ended.then(() => this.#browserEnded(browser)))
      .catch((error: Error) => {
        if (this.#quitting) return;
        dialog.showErrorBox("The program can't open its window", error.message);
        // Without a window, the program would only stand in the way of the next start.
        this.exit(1);
      });
  }

  /** Ends the program with its browser. Closing the last window ends the browser, except on macOS. */
  #browserEnded({ process: child }: Browser): void {
    if (this.#quitting) return;
    if (child.exitCode !== 0) {
      console.error(`The browser ended with ${child.signalCode ?? `code ${child.exitCode}`}.`);
      process.exitCode = 1;
    }
    this.quit();
  }

  async #end(): Promise<void> {
    // One that is still starting has no page yet, and ends by itself with this process.
    const browser = runningBrowser();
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

export const app = new ShellApp();

BrowserWindow.onAllClosed = () => app.windowsClosed();
