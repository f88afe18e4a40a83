import { resolve } from "node:path";
import { app } from "electron";
import { mainLogger } from "../log/mainLogger.ts";
import { focusWindow } from "../window/focusWindow.ts";
import { deliver } from "./deliver.ts";
import { isOAuthReturn, SCHEME } from "./returnLink.ts";

/**
 * Claims the sign-in scheme and the single-instance lock. False when another process holds the lock: this one is
 * quitting then, and the other is handed its start arguments.
 */
export function registerOAuthProtocol(): boolean {
  mainLogger.info("[oauth] sign-in scheme", { scheme: SCHEME, version: app.getVersion() });
  // macOS hands links over by this event, also while the program starts.
  app.on("open-url", (event, url) => {
    event.preventDefault();
    if (isOAuthReturn(url)) deliver(url);
    else mainLogger.warn("[oauth] open-url ignored: not this app’s scheme", { scheme: SCHEME });
  });
  claimScheme();
  if (!app.requestSingleInstanceLock()) {
    app.quit();
    return false;
  }
  app.on("second-instance", (_event, argv) => {
    const link = argv.find(isOAuthReturn);
    if (link) deliver(link);
    else focusWindow();
  });
  const link = process.argv.find(isOAuthReturn);
  if (link) deliver(link);
  return true;
}

function claimScheme(): void {
  const script = process.argv[1];
  // A link has to find the program that runs on this very data folder.
  const folder = app.commandLine.hasSwitch("user-data-dir") ? [`--user-data-dir=${app.getPath("userData")}`] : [];
  const claimed =
    app.isPackaged || script === undefined
      ? app.setAsDefaultProtocolClient(SCHEME)
      : app.setAsDefaultProtocolClient(SCHEME, process.execPath, [resolve(script), ...folder]);
  if (!claimed) mainLogger.warn("[oauth] could not claim the sign-in scheme", { scheme: SCHEME });
}
