import { tWithMessages } from "#core/base/locale/messages.ts";
import { useLocaleStore } from "#core/base/locale/useLocaleStore.ts";
import type { MainKey } from "#locales/catalogs.ts";
import { useReaderStore } from "./useReaderStore.ts";

/** Shows a message in the reader's toast, for operations that have no screen of their own. */
export function showReaderToast(key: MainKey): void {
  useReaderStore.getState().setToastMessage(tWithMessages(useLocaleStore.getState().locale, key));
}
