import { tWithMessages } from "#core/base/locale/messages.ts";
import { useLocaleStore } from "#core/base/locale/useLocaleStore.ts";
import { shellBridge } from "#core/base/registry/shellBridge.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";

/** Tells the reader where a file was saved, or that it couldn't be. */
export function reportDownloads(): void {
  shellBridge()?.downloads.onDone(({ path, isSaved }) => {
    const said = tWithMessages(useLocaleStore.getState().locale, isSaved ? "common.saved" : "settings.book.saveError");
    useReaderStore.getState().setToastMessage(`${said}\n${path}`, isSaved ? "plain" : "error");
  });
}
