import { tWithMessages } from "#core/base/locale/messages.ts";
import { useLocaleStore } from "#core/base/locale/useLocaleStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";

/** Without its database the program can't let anybody in: whatever the reader was doing, they learn why it failed. */
export function reportBrokenDatabase(): void {
  const message = tWithMessages(useLocaleStore.getState().locale, "toast.localDataBroken");
  useReaderStore.getState().setToastMessage(message, "error", "reload");
}
