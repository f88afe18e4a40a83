import { pushEvent } from "../ipc/pushEvent.ts";
import { mainLogger } from "../log/mainLogger.ts";
import { focusWindow } from "../window/focusWindow.ts";
import { takeState } from "./states.ts";

/** An accepted link that arrived while there was no window. */
let pending: string | null = null;

/** Hands a return link to the page, if it answers a sign-in that was begun here. */
export function deliver(link: string): void {
  if (!takeState(link)) {
    mainLogger.warn("[oauth] return link refused: not a sign-in this app started");
    return;
  }
  const window = focusWindow();
  mainLogger.info("[oauth] return link arrived", { hasWindow: window !== undefined });
  if (window) pushEvent(window.webContents, "oauth:return", link);
  else pending = link;
}

export function takePending(): string | null {
  const link = pending;
  pending = null;
  return link;
}
