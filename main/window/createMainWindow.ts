import { existsSync } from "node:fs";
import { app, BrowserWindow } from "electron";
import { backendOrigin } from "../backendOrigin.ts";
import { mainLogger } from "../log/mainLogger.ts";
import { isOAuthReturn } from "../oauth/returnLink.ts";
import { BRIDGE_SCRIPT } from "../programFiles.ts";
import { APP_ORIGIN, devServer } from "../uiOrigin.ts";
import { keepOwnOrigin } from "./keepOwnOrigin.ts";
import { logPageLifecycle } from "./logPageLifecycle.ts";
import { reviveCrashedPage } from "./reviveCrashedPage.ts";

const DEFAULT_WIDTH = 1280;
const DEFAULT_HEIGHT = 720;

export function createMainWindow(): BrowserWindow {
  mainLogger.info("[main] preload", BRIDGE_SCRIPT, {
    exists: existsSync(BRIDGE_SCRIPT),
    argv: process.argv.filter((arg) => !isOAuthReturn(arg)),
    windowCreatedAt: Date.now(),
  });
  const window = new BrowserWindow({
    width: DEFAULT_WIDTH,
    height: DEFAULT_HEIGHT,
    minWidth: 800,
    minHeight: 600,
    show: false,
    webPreferences: { preload: BRIDGE_SCRIPT, contextIsolation: true, nodeIntegration: false, sandbox: true },
  });
  window.once("ready-to-show", () => {
    if (!app.commandLine.hasSwitch("headless")) window.show();
  });
  logPageLifecycle(window.webContents);
  keepOwnOrigin(window.webContents);
  reviveCrashedPage(window.webContents);
  load(window).catch((error: unknown) => mainLogger.error("[main] the window did not load", error));
  return window;
}

async function load(window: BrowserWindow): Promise<void> {
  const server = devServer();
  // A page of the development server needs the backend's address first. The built page waits for it by itself, while
  // its files load.
  if (server) await backendOrigin();
  await window.loadURL(server ?? `${APP_ORIGIN}/`);
}
