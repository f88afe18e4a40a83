import type { ToastAction } from "#core/reader/readerState.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import type { MainKey } from "#locales/catalogs.ts";

interface ToastActionSpec {
  labelKey: MainKey;
  run: () => void;
}

/** What a toast can offer besides its message. */
export const TOAST_ACTIONS: Record<ToastAction, ToastActionSpec> = {
  "retry-page": { labelKey: "toast.retry", run: () => useReaderStore.getState().retryFailedPage() },
  reload: { labelKey: "toast.reload", run: () => location.reload() },
};

export function toastActionSpec(action: ToastAction | null): ToastActionSpec | undefined {
  return action ? TOAST_ACTIONS[action] : undefined;
}
