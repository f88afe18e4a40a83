import { tWithMessages } from "#core/base/locale/messages.ts";
import { useLocaleStore } from "#core/base/locale/useLocaleStore.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { SqlHostUnrecoverableError } from "#core/text/storage/storageProviders.ts";
import type { ReaderStoreApi } from "./useReaderStore.ts";

let failedPage: number | null = null;

/** The page on screen stays. Without a page number there is nothing to try again. */
export function reportPageLoadFailed(store: ReaderStoreApi, tag: string, error: unknown, page: number | null): void {
  clientLogger.report.error(tag, error, { page });
  const { locale } = useLocaleStore.getState();
  const { setToastMessage } = store.getState();
  failedPage = page;
  if (error instanceof SqlHostUnrecoverableError) {
    setToastMessage(tWithMessages(locale, "toast.localDataBroken"), "error", "reload");
  } else {
    setToastMessage(tWithMessages(locale, "toast.pageLoadFailed"), "error", page === null ? undefined : "retry-page");
  }
}

/** The page to try again, once. */
export function takeFailedPage(): number | null {
  const page = failedPage;
  failedPage = null;
  return page;
}
