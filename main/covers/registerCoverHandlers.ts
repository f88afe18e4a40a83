import { handleChannel } from "../ipc/handleChannel.ts";
import { deleteCover, saveCover } from "./coverFiles.ts";

export function registerCoverHandlers(): void {
  handleChannel("covers:save", (_event, bookId: string, bytes: Uint8Array, ext: string) =>
    saveCover(bookId, bytes, ext),
  );
  handleChannel("covers:delete", (_event, bookId: string) => deleteCover(bookId));
}
