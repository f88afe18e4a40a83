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
    // Of changes within the document only `navigatedWithinDocument` tells every time.
    if (!isBlankPage(url) && !/sameDocument/i.test(navigationType)) navigationStarts(frames.get(frameId), url, false);
  });
  /** The back button must not lead out of the program, to the blank page of a new window. */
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
    // DevTools doesn't tell the status; where nothing answers there is an error page and `did-fail-load`.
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

  // The blank page of a new window is no page of the program's.
  const ofProgram = (event: string) => {
    if (frames.main.url && !isBlankPage(frames.main.url)) emitEvent(page, event);
  };
  on("Page.domContentEventFired", () => ofProgram("dom-ready"));
  on("Page.loadEventFired", () => {
    // While the page was already on its way to another address, nothing was forgotten.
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
    // The browser keeps what was logged for as long as someone might look at it.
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
