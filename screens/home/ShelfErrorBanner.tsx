import { useT } from "#core/base/locale/translate.ts";
import { ErrorBanner } from "#design/dialogs/ErrorBanner.tsx";

/** Stands above the tabs of Home until the shelf has been loaded. */
export function ShelfErrorBanner({ onRetry }: { onRetry: () => void }) {
  const t = useT();
  return (
    <div data-testid="home-error-banner" className="u-contents">
      <ErrorBanner message={t("home.loadFailed")} retryLabel={t("common.retry")} onRetry={onRetry} />
    </div>
  );
}
