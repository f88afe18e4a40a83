import { useT } from "#core/base/locale/translate.ts";
import { ErrorBanner } from "#design/dialogs/ErrorBanner.tsx";

export interface ShelfErrorBannerProps {
  /** What has failed. */
  failure: "home.loadFailed" | "home.renameFailed" | "home.deleteFailed";
  onRetry: () => void;
}

/** Stands above the tabs of Home until what has failed there is done. */
export function ShelfErrorBanner({ failure, onRetry }: ShelfErrorBannerProps) {
  const t = useT();
  return (
    <div data-testid="home-error-banner" className="u-contents">
      <ErrorBanner message={t(failure)} retryLabel={t("common.retry")} onRetry={onRetry} />
    </div>
  );
}
