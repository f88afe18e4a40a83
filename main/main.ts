import { app, BrowserWindow, protocol } from "electron";
import { admittedBackend } from "./admitBackendCalls.ts";
import { registerAppProtocol } from "./app-scheme/registerAppProtocol.ts";
import { backendOrigin } from "./backendOrigin.ts";
import { chooseDataFolder } from "./chooseDataFolder.ts";
import { registerCoverHandlers } from "./covers/registerCoverHandlers.ts";
import { registerDownloadHandler } from "./downloads/registerDownloadHandler.ts";
import { followProxy } from "./followProxy.ts";
import { registerLocalLlmHandlers } from "./local-llm/registerLocalLlmHandlers.ts";
import { mainLogger } from "./log/mainLogger.ts";
import { registerLogHandlers } from "./log/registerLogHandlers.ts";
import { MEDIA_SCHEME, MEDIA_SCHEME_PRIVILEGES, registerMediaProtocol } from "./media/registerMediaProtocol.ts";
import { registerOAuthHandlers } from "./oauth/registerOAuthHandlers.ts";
import { registerOAuthProtocol } from "./oauth/registerOAuthProtocol.ts";
import { registerSqliteHandlers } from "./sqlite/registerSqliteHandlers.ts";
import { registerTtsHandlers } from "./tts/registerTtsHandlers.ts";
import { APP_SCHEME, devServer } from "./uiOrigin.ts";
import { registerUpdaterHandlers } from "./updater/registerUpdaterHandlers.ts";
import { createMainWindow } from "./window/createMainWindow.ts";

chooseDataFolder();
followProxy();
// The page's storage holds the session. Without this it may reach the disk a minute late, and a crash signs the reader out.
app.commandLine.appendSwitch("enable-aggressive-domstorage-flushing");
// A page that has just laid out a book would keep as much memory for the next one, and that of workers which have ended.
// While they work, garbage may come to half of what they hold.
const SMALL_HEAPS = "--max-semi-space-size=2 --initial-heap-size=24 --heap-growing-percent=50 --no-memory-pool";
// The text recognizer has 15 MB of code. Optimizing what runs for a moment takes seconds on all processors, and holds up
// the window.
const FEW_OPTIMIZATIONS = "--wasm-tiering-budget=200000000";
app.commandLine.appendSwitch("js-flags", `${SMALL_HEAPS} ${FEW_OPTIMIZATIONS}`);
process.on("uncaughtException", (error) => mainLogger.error("[main] uncaught error", error));

// One call for both: a second one would take the first one's privileges away.
protocol.registerSchemesAsPrivileged([
  { scheme: MEDIA_SCHEME, privileges: MEDIA_SCHEME_PRIVILEGES },
  ...(devServer() ? [] : [{ scheme: APP_SCHEME, privileges: { standard: true, secure: true, supportFetchAPI: true } }]),
]);

if (registerOAuthProtocol()) {
  app.on("window-all-closed", () => {
    if (process.platform !== "darwin") app.quit();
  });
  // This starts the local backend, if one is needed, while the shell gets ready.
  void backendOrigin();
  void app.whenReady().then(start);
}

/** Everything the page may ask for is in place before the window exists. */
function start(): void {
  registerSqliteHandlers();
  registerLogHandlers();
  registerLocalLlmHandlers();
  registerCoverHandlers();
  registerUpdaterHandlers();
  registerTtsHandlers();
  registerMediaProtocol();
  registerDownloadHandler();
  registerOAuthHandlers();
  if (!devServer()) registerAppProtocol();
  void admittedBackend();
  createMainWindow();
  app.on("activate", () => {
    if (BrowserWindow.getAllWindows().length === 0) createMainWindow();
  });
}
