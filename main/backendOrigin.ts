import { app } from "electron";
import { startLocalBackend } from "./localBackend.ts";
import { mainLogger } from "./log/mainLogger.ts";

/**
 * The address that is given while there is no backend. Browsers never connect to this port, so no other program can
 * pose as the backend and be told the session.
 */
const NOWHERE = "http://127.0.0.1:9";

let origin: Promise<string | undefined> | undefined;

/**
 * Where the backend is: as configured (an empty text on purpose: the page's own origin), else on this computer.
 * An installed program without a configured backend has none.
 */
export function backendOrigin(): Promise<string | undefined> {
  origin ??= findBackend();
  return origin;
}

async function findBackend(): Promise<string | undefined> {
  const configured = process.env.CORVANE_BACKEND_ORIGIN;
  if (configured !== undefined) return configured.replace(/\/+$/, "");
  if (app.isPackaged) return undefined;
  try {
    return await startLocalBackend();
  } catch (error) {
    // The reader's own books need no backend: go on as if it were out of reach.
    mainLogger.error("[main] the local backend did not start", error);
    // What was in its way, such as a full disk, may be gone when the page is loaded anew.
    origin = undefined;
    return NOWHERE;
  }
}
