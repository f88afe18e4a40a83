import { useEffect, useState } from "react";
import { useNavigate } from "react-router";
import { useDesktopT } from "#core/base/locale/translate.ts";
import { findUpdateOnce } from "#core/home/useUpdaterStore.ts";
import { iconUrlFor } from "#design/foundations/icons.ts";
import { RoundIconButton } from "#design/foundations/RoundIconButton.tsx";

/** Shows that there is a newer version, and leads to it. */
export function UpdateIndicator() {
  const t = useDesktopT();
  const navigate = useNavigate();
  if (!useUpdateAvailable()) return null;
  const title = t("settings.updater.railButton");
  return (
    <span className="app-header-update">
      <RoundIconButton
        testId="sidebar-update-indicator"
        iconUrl={iconUrlFor("download")}
        title={title}
        ariaLabel={title}
        onClick={() => navigate("/settings#updater")}
      />
      <span className="app-header-update-dot" />
    </span>
  );
}

function useUpdateAvailable(): boolean {
  const [isAvailable, setIsAvailable] = useState(false);
  useEffect(() => {
    let isShown = true;
    void findUpdateOnce().then((isFound) => isShown && setIsAvailable(isFound));
    return () => {
      isShown = false;
    };
  }, []);
  return isAvailable;
}
