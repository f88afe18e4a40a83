import { useEffect } from "react";
import { type DesktopTranslate, useDesktopT } from "#core/base/locale/translate.ts";
import { type UpdaterState, useUpdaterStore } from "#core/home/useUpdaterStore.ts";
import { Button } from "#design/foundations/Button.tsx";
import { version } from "../../../package.json" with { type: "json" };
import "./updater.css";

interface UpdaterView {
  status?: string;
  button: string;
  action: "check" | "install" | "cancel";
  primary?: boolean;
}

/** The running version, and the way to a newer one. */
export function UpdaterSection() {
  const t = useDesktopT();
  const state = useUpdaterStore((store) => store.state);
  const { status, button, action, primary } = viewOf(state, t);
  useEffect(() => {
    useUpdaterStore.setState({ isWatched: true });
    return () => useUpdaterStore.setState({ isWatched: false });
  }, []);
  const act = () => {
    const { runCheck, runInstall, runCancel } = useUpdaterStore.getState();
    if (action === "check") void runCheck();
    else if (action === "cancel") void runCancel();
    else if (state.kind === "available") void runInstall(state.update);
  };
  return (
    <section data-testid="settings-section-updater">
      <div className="upd-row">
        <span>{t("settings.section.updater")}</span>
        <span data-testid="updater-version" className="upd-version">
          v{version}
        </span>
      </div>
      <hr className="upd-rule" />
      <div className="upd-row">
        <p className="upd-status" data-tone={state.kind === "error" ? "error" : undefined} role="status">
          {status}
        </p>
        <Button
          type="button"
          variant={primary ? "primary" : "outline"}
          size="sm"
          data-testid="updater-button"
          data-kind={state.kind}
          data-once=""
          onClick={act}
        >
          {button}
        </Button>
      </div>
    </section>
  );
}

function viewOf(state: UpdaterState, t: DesktopTranslate): UpdaterView {
  const check = { button: t("settings.updater.checkButton"), action: "check" } as const;
  const found = (version: string) => `${t("settings.updater.availableLabel")} ${version}`;
  switch (state.kind) {
    case "idle":
      return check;
    case "checking":
      return { ...check, button: t("settings.updater.checking") };
    case "up_to_date":
      return { ...check, status: t("settings.updater.upToDate") };
    case "error":
      return { ...check, status: state.message };
    case "installing":
      return { button: t("settings.updater.installing"), action: "install", primary: true };
    case "available":
      return {
        status: found(state.update.version),
        button: t("settings.updater.installButton"),
        action: "install",
        primary: true,
      };
    case "downloading":
      return {
        status: `${found(state.update.version)} · ${t("settings.updater.downloading")} ${state.percent}%`,
        button: t("settings.updater.cancelButton"),
        action: "cancel",
      };
  }
}
