import type { EventEmitter } from "node:events";
import { fromWeb } from "./addresses.ts";
import type { DevTools, Protocol } from "./browser/DevTools.ts";
import { isBlankPage } from "./browser/launchBrowser.ts";
import type { Frame, FrameTree } from "./FrameTree.ts";
import { emitEvent } from "./ShellEvent.ts";

const CONSOLE_LEVELS: Record<string, "debug" | "warning" | "error"> = {
  debug: "debug",
  verbose: "debug",
  warning: "warning",
  error: "error",
  assert: "error",
};

/** Turns what DevTools tells of a page into the events of its `WebContents`. */
export function forwardPageEvents(page: EventEmitter, frames: FrameTree, devTools: DevTools, sessionId: string): void {
  const on: typeof devTools.on = (event, listener) => devTools.on(event, listener, sessionId);

  const navigationStarts = (frame: Frame, webUrl: string, isSameDocument: boolean) => {
    const details = { url: fromWeb(webUrl), isSameDocument, isMainFrame: frame === frames.main, frame };
    emitEvent(page, "did-start-navigation", details, details.url, isSameDocument, details.isMainFrame);
  };
  on("Page.frameAttached", ({ frameId, parentFrameId }) => {
    emitEvent(page, "frame-created", {}, { frame: frames.add(frameId, parentFrameId) });
  });
  on("Page.frameDetached", ({ frameId }) => frames.remove(frameId));
  on("Page.frameStartedNavigating", ({ frameId, url, navigationType }) => {
    // Changes within the document are left to `navigatedWithinDocument`, since only that tells of each one.
    if (!isBlankPage(url) && !/sameDocument/i.test(navigationType)) navigationStarts(frames.get(frameId), url, false);
  });
  /** Whether the page follows the blank one of a new window, to which the back button must not lead. */
  let isFirstPage = false;
  const forgetBlankPage = () => {
    if (isFirstPage) devTools.tell("Page.resetNavigationHistory", undefined, sessionId);
  };
  on("Page.frameNavigated", ({ frame: { id, url, urlFragment = "" } }) => {
    const frame = frames.get(id);
    if (frame === frames.main) {
      isFirstPage = !frame.url || isBlankPage(frame.url);
      forgetBlankPage();
    }
    frame.url = fromWeb(url + urlFragment);
    // DevTools doesn't tell the status. If nothing answers, there is an error page and `did-fail-load` instead.
    const status = [200, "OK"];
    if (frame === frames.main) emitEvent(page, "did-navigate", {}, frame.url, ...status);
    const ids = [frame === frames.main, frame.processId, frame.routingId];
    emitEvent(page, "did-frame-navigate", {}, frame.url, ...status, ...ids);
  });
  on("Page.navigatedWithinDocument", ({ frameId, url }) => {
    const frame = frames.get(frameId);
    navigationStarts(frame, url, true);
    frame.url = fromWeb(url);
    emitEvent(page, "did-navigate-in-page", {}, frame.url, frame === frames.main, frame.processId, frame.routingId);
  });

  // Tells the program of an event, unless it is about the blank page of a new window.
  const ofProgram = (event: string) => {
    if (frames.main.url && !isBlankPage(frames.main.url)) emitEvent(page, event);
  };
  on("Page.domContentEventFired", () => ofProgram("dom-ready"));
  on("Page.loadEventFired", () => {
    // The first attempt did nothing if the page was already on its way to another address.
    forgetBlankPage();
    ofProgram("did-finish-load");
  });
  on("Page.lifecycleEvent", ({ name }) => {
    if (name === "firstPaint") ofProgram("first-paint");
  });
  on("Inspector.targetCrashed", () => {
    emitEvent(page, "render-process-gone", {}, { reason: "crashed", exitCode: 1 });
  });

  const consoleMessage = (type: string, message: string, url = "", line = 0) => {
    const level = CONSOLE_LEVELS[type] ?? "info";
    const details = { level, message, lineNumber: line + 1, sourceId: fromWeb(url), frame: frames.main };
    emitEvent(page, "console-message", details);
  };
  on("Runtime.consoleAPICalled", ({ type, args, stackTrace }) => {
    const call = stackTrace?.callFrames[0];
    consoleMessage(type, args.map(textOf).join(" "), call?.url, call?.lineNumber);
    // The browser would keep the logged objects, since someone might look at them.
    for (const { objectId } of args) if (objectId) devTools.tell("Runtime.releaseObject", { objectId }, sessionId);
  });
  on("Runtime.exceptionThrown", ({ exceptionDetails: { text, exception, url, lineNumber } }) => {
    consoleMessage("error", `${text} ${exception ? textOf(exception) : ""}`.trim(), url, lineNumber);
  });
  on("Log.entryAdded", ({ entry: { level, text, url, lineNumber } }) => consoleMessage(level, text, url, lineNumber));
}

function textOf({ type, value, description, unserializableValue }: Protocol.Runtime.RemoteObject): string {
  if (type === "string") return value;
  return unserializableValue ?? description ?? JSON.stringify(value) ?? type;
}
