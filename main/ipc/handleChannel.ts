import { type IpcMainEvent, type IpcMainInvokeEvent, ipcMain, type WebFrameMain } from "electron";
import { mainLogger } from "../log/mainLogger.ts";
import { isUiAddress } from "../uiOrigin.ts";

/** Answers a request channel. Only the window's own page is served: whoever holds a channel holds the database. */
export function handleChannel<Args extends unknown[], Result>(
  channel: string,
  listener: (event: IpcMainInvokeEvent, ...args: Args) => Result | Promise<Result>,
): void {
  ipcMain.handle(channel, (event, ...args) => {
    if (!isUiFrame(event.senderFrame)) throw new Error(`${channel}: refused, the sender is not the program's page`);
    return listener(event, ...(args as Args));
  });
}

/** Takes up a one-way message, from the window's own page only. */
export function onChannel<Args extends unknown[]>(
  channel: string,
  listener: (event: IpcMainEvent, ...args: Args) => void,
): void {
  ipcMain.on(channel, (event, ...args) => {
    if (isUiFrame(event.senderFrame)) listener(event, ...(args as Args));
    else mainLogger.warn("[main] message refused: the sender is not the program's page", { channel });
  });
}

function isUiFrame(frame: WebFrameMain | null): boolean {
  return frame !== null && frame.parent === null && isUiAddress(frame.url);
}
