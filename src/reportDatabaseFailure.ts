import { tWithMessages } from "#core/base/locale/messages.ts";
import { useLocaleStore } from "#core/base/locale/useLocaleStore.ts";
import { isDiskFull } from "#core/base/storage/isDiskFull.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import type { MainKey } from "#locales/catalogs.ts";

/** On a full disk each turn of the page fails to be saved. */
const SAY_FULL_AGAIN_MS = 60_000;
let saidFullAt = Number.NEGATIVE_INFINITY;

/** Whatever the reader was doing, they learn why it failed. */
export function reportDatabaseFailure(error: unknown): void {
  if (!isDiskFull(error)) {
    // Without its database the program can't let anybody in.
    useReaderStore.getState().setToastMessage(textOf("toast.localDataBroken"), "error", "reload");
  } else if (performance.now() - saidFullAt > SAY_FULL_AGAIN_MS) {
    saidFullAt = performance.now();
    setTimeout(sayFull);
  }
}

/** Below what the failure has come to, which its caller has said by now. */
function sayFull(): void {
  const { toastMessage, setToastMessage } = useReaderStore.getState();
  const reason = textOf("upload.errors.diskFull");
  setToastMessage(toastMessage ? `${toastMessage}\n${reason}` : reason);
}

function textOf(key: MainKey): string {
  return tWithMessages(useLocaleStore.getState().locale, key);
}
