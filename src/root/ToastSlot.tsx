import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { ErrorToast } from "#screens/toasts/ErrorToast.tsx";

export function ToastSlot() {
  const shown = useReaderStore((state) => Boolean(state.toastMessage));
  if (!shown) return null;
  return (
    <div className="app-toast-slot">
      <ErrorToast />
    </div>
  );
}
