import { protocol } from "electron";
import { admittedBackend } from "../admitBackendCalls.ts";
import { UI_FOLDER } from "../programFiles.ts";
import { APP_SCHEME } from "../uiOrigin.ts";
import { uiResponse } from "./uiResponse.ts";

/** Serves the built UI. The entry page waits until the backend's address is known. */
export function registerAppProtocol(): void {
  protocol.handle(APP_SCHEME, (request) => uiResponse(request.url, UI_FOLDER, admittedBackend));
}
