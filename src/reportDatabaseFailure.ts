import { tWithMessages } from "#core/base/locale/messages.ts";
import { useLocaleStore } from "#core/base/locale/useLocaleStore.ts";
import { isDiskFull } from "#core/base/storage/isDiskFull.ts";
import { isReadOnly } from "#core/base/storage/isReadOnly.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import type { MainKey } from "#locales/catalogs.ts";

/** How long the same failure isn't told again: where nothing can be saved, each turn of the page fails to be. */
const SAY_AGAIN_MS = 60_000;
let saidAt = Number.NEGATIVE_INFINITY;

/** Tells the reader why something could not be saved, whatever they were doing. */
export function reportDatabaseFailure(error: unknown): void {
  const reason = whyNotSaved(error);
  if (!reason) {
    // Without its database the program can't let anybody in.
    useReaderStore.getState().setToastMessage(textOf("toast.localDataBroken"), "error", "reload");
  } else if (performance.now() - saidAt > SAY_AGAIN_MS) {
    saidAt = performance.now();
    setTimeout(() => addReason(textOf(reason)));
  }
}

function whyNotSaved(error: unknown): MainKey | undefined {
  if (isDiskFull(error)) return "upload.errors.diskFull";
  return isReadOnly(error) ? "toast.localDataReadOnly" : undefined;
}

/** Adds the reason below a message of the caller, who has told the failure by now, and sometimes the reason as well. */
function addReason(reason: string): void {
  const { toastMessage, setToastMessage } = useReaderStore.getState();
  if (!toastMessage?.includes(reason)) setToastMessage(toastMessage ? `${toastMessage}\n${reason}` : reason);
}

function textOf(key: MainKey): string {
  return tWithMessages(useLocaleStore.getState().locale, key);
}
