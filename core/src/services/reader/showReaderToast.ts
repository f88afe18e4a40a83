import { tWithMessages } from "#core/base/locale/messages.ts";
import { useLocaleStore } from "#core/base/locale/useLocaleStore.ts";
import type { MainKey } from "#locales/catalogs.ts";
import { useReaderStore } from "./useReaderStore.ts";

/** For operations that have no screen of their own to tell of a failure. */
export function showReaderToast(key: MainKey): void {
  useReaderStore.getState().setToastMessage(tWithMessages(useLocaleStore.getState().locale, key));
}
