import { shell, type WebContents } from "electron";
import { mainLogger } from "../log/mainLogger.ts";
import { isUiAddress } from "../uiOrigin.ts";

const OUTSIDE = new Set(["http:", "https:", "mailto:"]);

/** Keeps foreign pages out of the window, where they would find the bridge. Their addresses go to the browser. */
export function keepOwnOrigin(page: WebContents): void {
  page.setWindowOpenHandler(({ url }) => {
    openOutside(url);
    return { action: "deny" };
  });
  page.on("will-navigate", (event) => {
    if (isUiAddress(event.url)) return;
    event.preventDefault();
    openOutside(event.url);
  });
  page.on("will-redirect", (event) => {
    if (event.isMainFrame && !isUiAddress(event.url)) event.preventDefault();
  });
}

function openOutside(url: string): void {
  if (!URL.canParse(url) || !OUTSIDE.has(new URL(url).protocol)) {
    mainLogger.warn("[main] address refused", { url });
    return;
  }
  shell.openExternal(url).catch((error: unknown) => mainLogger.warn("[main] system browser failed", error));
}
