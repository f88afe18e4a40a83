/*
 * Connects the page's requests to save and delete covers with the functions that change the files.
 */
import { handleChannel } from "../ipc/handleChannel.ts";
import { deleteCover, saveCover } from "./coverFiles.ts";

export function registerCoverHandlers(): void {
  handleChannel("covers:save", (_event, bookId, bytes, ext) => saveCover(bookId, bytes, ext));
  handleChannel("covers:delete", (_event, bookId) => deleteCover(bookId));
}
