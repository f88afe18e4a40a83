import { type IpcMainEvent, type IpcMainInvokeEvent, ipcMain, type WebFrameMain } from "electron";
import type { Messages, RequestArgs, RequestChannel, RequestResult } from "#bridge/channels.ts";
import { mainLogger } from "../log/mainLogger.ts";
import { isUiAddress } from "../uiOrigin.ts";

/** Answers a request channel. Only the window's own page is served: whoever holds a channel holds the database. */
export function handleChannel<Channel extends RequestChannel>(
  channel: Channel,
  listener: (
    event: IpcMainInvokeEvent,
    ...args: RequestArgs<Channel>
  ) => RequestResult<Channel> | Promise<RequestResult<Channel>>,
): void {
  ipcMain.handle(channel, (event, ...args) => {
    if (!isUiFrame(event.senderFrame)) throw new Error(`${channel}: refused, the sender is not the program's page`);
    return listener(event, ...(args as RequestArgs<Channel>));
  });
}

/** Takes up a one-way message, from the window's own page only. */
export function onChannel<Channel extends keyof Messages>(
  channel: Channel,
  listener: (event: IpcMainEvent, ...args: Messages[Channel]) => void,
): void {
  ipcMain.on(channel, (event, ...args) => {
    if (isUiFrame(event.senderFrame)) listener(event, ...(args as Messages[Channel]));
    else mainLogger.warn("[main] message refused: the sender is not the program's page", { channel });
  });
}

function isUiFrame(frame: WebFrameMain | null): boolean {
  return frame !== null && frame.parent === null && isUiAddress(frame.url);
}
