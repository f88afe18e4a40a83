import { app, type WebContents, type WebFrameMain } from "electron";
import { mainLogger } from "../log/mainLogger.ts";

/**
 * Writes what happens to the window's page into the log. The frames' ids show whether the bridge script reached the
 * frame that ended up with the page: without the bridge a page fails silently.
 */
export function logPageLifecycle(page: WebContents): void {
  page.on("preload-error", (_event, path, error) => mainLogger.error("[main] preload failed", path, error));
  page.on("did-start-navigation", ({ url, isMainFrame, isSameDocument, frame }) =>
    mainLogger.info("[main] page navigation", {
      url,
      mainFrame: isMainFrame,
      sameDocument: isSameDocument,
      rendererPid: page.getOSProcessId() || undefined,
      ...frameIds(frame),
    }),
  );
  page.on("did-frame-navigate", (_event, url, code, _status, mainFrame, processId, routingId) =>
    mainLogger.info("[main] page committed", { url, code, mainFrame, processId, routingId }),
  );
  page.on("frame-created", (_event, { frame }) => mainLogger.info("[main] frame created", frameIds(frame)));
  page.on("dom-ready", () => logDomReady(page));
  page.on("did-finish-load", () => mainLogger.info("[main] page did-finish-load", { url: page.getURL() }));
  page.on("did-fail-load", (_event, code, desc, url) =>
    mainLogger.error("[main] page did-fail-load", { code, desc, url }),
  );
  page.on("render-process-gone", (_event, details) => mainLogger.error("[main] renderer gone", details));
  page.on("console-message", ({ level, message, sourceId, lineNumber }) => {
    // The page's logger sends the lower levels itself.
    if (level !== "warning" && level !== "error") return;
    mainLogger.warn("[main] renderer console", { level, message, source: sourceId, line: lineNumber });
  });
}

export function logDomReady(page: WebContents): void {
  // 0 stands for "not known".
  const rendererPid = page.getOSProcessId() || undefined;
  const metrics = app.getAppMetrics();
  const renderer = metrics.find(({ pid }) => pid === rendererPid);
  mainLogger.info("[main] page dom-ready", {
    url: page.getURL(),
    rendererPid,
    rendererCreatedAt: renderer?.creationTime,
    rendererType: renderer?.type,
    rendererSandboxed: renderer?.sandboxed,
    mainFrame: frameIds(page.mainFrame),
    processes: metrics.map(({ pid, type, creationTime }) => ({ pid, type, createdAt: creationTime })),
  });
}

function frameIds(frame: WebFrameMain | null | undefined): { processId?: number; routingId?: number } {
  return frame ? { processId: frame.processId, routingId: frame.routingId } : {};
}
