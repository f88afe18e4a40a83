import { useState } from "react";
import { type DesktopTranslate, useDesktopT } from "#core/base/locale/translate.ts";
import type { LocalRuntime } from "#core/study/llm/local/localLlm.ts";
import { parseLocalModelKey } from "#core/study/llm/local/localModels.ts";
import { Button } from "#design/foundations/Button.tsx";
import { iconUrlFor } from "#design/foundations/icons.ts";
import { flagAttr } from "#design/foundations/markup.ts";
import { AI_BLOCK_CLASS } from "#design/onboarding/AiSettings.tsx";
import { SettingsSkeleton } from "#design/settings/SettingsSkeleton.tsx";
import { RuntimeDetails, type RuntimeDetailsProps } from "./RuntimeDetails.tsx";
import { type LocalRuntimeScan, useLocalRuntimeScan } from "./useLocalRuntimeScan.ts";

interface LocalRuntimeListProps extends Pick<RuntimeDetailsProps, "onChoose" | "usageOf"> {
  onScan: (runtimes: readonly LocalRuntime[]) => void;
  /** The key of the model in use, empty when it is none of this computer. */
  current: string;
}

/** The model runtimes of this computer, with what can be done about each. */
export function LocalRuntimeList({ onScan, current, onChoose, usageOf }: LocalRuntimeListProps) {
  const t = useDesktopT();
  const scan = useLocalRuntimeScan(onScan, current);
  const { phase, runtimes, scannedAt, selected } = scan;
  /** The runtime that was opened by hand, null when it was closed again; undefined before any of that. */
  const [toggled, setToggled] = useState<string | null>();
  const open = toggled === undefined ? runtimes.find(({ state }) => state === "running")?.baseUrl : toggled;
  if (phase === "scanning") {
    return (
      <section className={AI_BLOCK_CLASS} data-testid="local-runtimes" data-state={phase}>
        <SettingsSkeleton head fields={[{ h: 93, label: "none" }]} />
      </section>
    );
  }
  const running = runtimes.filter(({ state }) => state === "running").length;
  return (
    <section className={AI_BLOCK_CLASS} data-testid="local-runtimes" data-state={phase}>
      <div className="ai-list-head">
        <h2 className="u-label">{t("local.onThisMachine")}</h2>
        <span className="u-hint">
          {t("local.summary", { running, total: runtimes.length, ago: agoText(t, scannedAt) })}
        </span>
        <Button variant="text" size="sm" glyph iconUrl={iconUrlFor("refresh-cw")} onClick={scan.rescan}>
          {t("local.rescan")}
        </Button>
      </div>
      {phase === "none" && <p className="u-body-note">{t("local.emptyHint")}</p>}
      <div className="ai-rows">
        {runtimes.map((runtime) => {
          const { baseUrl } = runtime;
          const isOpen = baseUrl === open;
          const isActive = baseUrl === parseLocalModelKey(selected).baseUrl;
          return (
            <div key={baseUrl} data-testid="local-runtime" data-open={flagAttr(isOpen)}>
              <RuntimeRow
                runtime={runtime}
                isOpen={isOpen}
                scan={isActive ? scan : undefined}
                isTesting={scan.verifying}
                onOpen={() => setToggled(baseUrl)}
                onToggle={() => setToggled(isOpen ? null : baseUrl)}
              />
              {isOpen && (
                <RuntimeDetails
                  runtime={runtime}
                  selected={selected}
                  result={isActive ? scan.result : null}
                  usageOf={usageOf}
                  onChoose={(endpoint, model) => {
                    scan.setSelected(`${baseUrl}|${model}`);
                    onChoose(endpoint, model);
                  }}
                />
              )}
            </div>
          );
        })}
      </div>
      <ManualEndpoint scan={scan} />
    </section>
  );
}

interface RuntimeRowProps {
  runtime: LocalRuntime;
  isOpen: boolean;
  /** Given only to the runtime of the selected model, which can be tried out. */
  scan?: LocalRuntimeScan;
  isTesting: boolean;
  onOpen: () => void;
  onToggle: () => void;
}

function RuntimeRow({ runtime, isOpen, scan, isTesting, onOpen, onToggle }: RuntimeRowProps) {
  const t = useDesktopT();
  const { tone, status, detail, latency, button } = rowTexts(t, runtime);
  const tested = scan?.result && `${(scan.result.latencyMs / 1000).toFixed(1)}s`;
  return (
    <div className="ai-runtime-row">
      <span className="ai-status" data-tone={tone}>
        <span className="ai-dot" aria-hidden="true" />
        {status}
      </span>
      <span className="ai-runtime-name">{runtime.runtime}</span>
      <span className="ai-runtime-detail">{detail}</span>
      <span className="ai-runtime-latency" data-testid={scan && "local-llm-test-latency"}>
        {tested || latency}
      </span>
      <Button
        variant="outline"
        size="xs"
        data-testid={scan && "local-llm-test"}
        disabled={isTesting}
        onClick={scan ? scan.verify : onOpen}
      >
        {scan && isTesting ? t("local.testing") : button}
      </Button>
      <button
        type="button"
        className="ai-expand corvane-ia"
        data-open={flagAttr(isOpen)}
        aria-expanded={isOpen}
        aria-label={runtime.runtime}
        title={t("local.details")}
        onClick={onToggle}
      />
    </div>
  );
}

/** Takes the address of a runtime that can't be found by itself. */
function ManualEndpoint({ scan }: { scan: LocalRuntimeScan }) {
  const t = useDesktopT();
  return (
    <div className="ai-manual">
      <Button variant="dashed" size="sm" aria-expanded={scan.editingEndpoint} onClick={scan.startEditEndpoint}>
        {t("local.addManually")}
      </Button>
      {scan.editingEndpoint && (
        <form
          className="ai-cloud-form"
          onSubmit={(event) => {
            event.preventDefault();
            void scan.rescan();
          }}
        >
          <input
            type="text"
            data-testid="local-endpoint-input"
            className="ai-input"
            placeholder="http://192.168.1.20:11434"
            aria-label={t("local.endpoint")}
            spellCheck={false}
            value={scan.endpointDraft}
            onChange={(event) => scan.setEndpointDraft(event.target.value)}
          />
          <Button variant="outline" size="sm" onClick={scan.rescan}>
            {t("local.test")}
          </Button>
          <Button type="submit" variant="primary" size="sm" data-testid="local-endpoint-add">
            {t("local.add")}
          </Button>
        </form>
      )}
    </div>
  );
}

function rowTexts(t: DesktopTranslate, { state, models, latencyMs }: LocalRuntime) {
  switch (state) {
    case "running":
      return {
        tone: "on",
        status: t("local.stateRunning"),
        detail: t("local.detailModels", { n: models.length }),
        latency: `${latencyMs} ms`,
        button: t("local.retest"),
      };
    case "unreachable":
      return {
        tone: "warn",
        status: t("local.stateUnreachable"),
        detail: t("local.detailUnreachable"),
        latency: t("local.latencyTimeout"),
        button: t("local.test"),
      };
    case "notfound":
      return {
        tone: "off",
        status: t("local.stateNotFound"),
        detail: t("local.detailNotFound"),
        latency: t("local.unknownValue"),
        button: t("local.test"),
      };
  }
}

function agoText(t: DesktopTranslate, scannedAt: number | null): string {
  const minutes = Math.floor((Date.now() - (scannedAt ?? 0)) / 60_000);
  return minutes < 1 ? t("local.justNow") : t("local.minutesAgo", { n: minutes });
}
