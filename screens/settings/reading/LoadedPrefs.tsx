import type { ReactNode } from "react";
import { useDesktopT, useT } from "#core/base/locale/translate.ts";
import type { PrefsStatus } from "#core/reader/preferences/useReadingPrefsStore.ts";
import { ErrorBanner } from "#design/dialogs/ErrorBanner.tsx";
import { SettingsSkeleton } from "#design/settings/SettingsSkeleton.tsx";

interface LoadedPrefsProps {
  /** The statuses of all stores that the children show. */
  statuses: PrefsStatus[];
  /** Tries again to load what could not be loaded. */
  onRetry: () => void;
  children: ReactNode;
}

const FIELDS = [{ h: 44 }, { h: 226, rule: true }, { h: 320, rule: true }];

/** Shows the settings once they are known: until then nobody could tell what is chosen. */
export function LoadedPrefs({ statuses, onRetry, children }: LoadedPrefsProps) {
  const t = useT();
  const desktopT = useDesktopT();
  if (statuses.every((status) => status === "ready")) return children;
  if (statuses.includes("error")) {
    return (
      <ErrorBanner message={desktopT("settings.reading.loadFailed")} retryLabel={t("common.retry")} onRetry={onRetry} />
    );
  }
  return (
    <div data-testid="settings-section-reading-skeleton">
      <SettingsSkeleton head={false} fields={FIELDS} />
    </div>
  );
}
