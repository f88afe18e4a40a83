import { useT } from "#core/base/locale/translate.ts";
import { ErrorBanner } from "#design/dialogs/ErrorBanner.tsx";

export function LoadFailed({ onRetry }: { onRetry: () => void }) {
  const t = useT();
  return <ErrorBanner message={t("login.networkError")} retryLabel={t("common.retry")} onRetry={onRetry} />;
}
