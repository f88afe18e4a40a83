/*
 * Shows a reader error whose button asks the store for a new layout. The store may hold no
 * function for that, and then a press does nothing.
 */
import { useT } from "#core/base/locale/translate.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { Button } from "#design/foundations/Button.tsx";
import { ReaderError } from "#design/reader/ReaderStates.tsx";

export function LayoutFailed() {
  const t = useT();
  const layOutAgain = useReaderStore((state) => state.requestRepagination);
  return (
    <ReaderError
      title={t("toast.pageLoadFailed")}
      action={
        <Button variant="primary" data-testid="reader-layout-retry" onClick={() => void layOutAgain?.()}>
          {t("toast.retry")}
        </Button>
      }
    />
  );
}
