/*
 * Draws the body of one local runtime's card: its address and state, the models it reports, a
 * capability test and the outcome of a trial translation. Everything comes in through props, and a
 * choice goes back out through a callback, so nothing about the selection is stored here. The
 * selected key is compared with the runtime's address to mark a row and to decide which model the
 * capability test is aimed at. Clicks on a row travel up as a full chat endpoint plus a model id.
 */
import { useDesktopT, useT } from "#core/base/locale/translate.ts";
import { useCapabilityTest } from "#core/study/llm/capability/useCapabilityTest.ts";
import {
  chatModelsOf,
  type LocalModel,
  type LocalRuntime,
  type LocalVerifyResult,
} from "#core/study/llm/local/localLlm.ts";
import { CHAT_COMPLETIONS_PATH, parseLocalModelKey } from "#core/study/llm/local/localModels.ts";
import { flagAttr } from "#design/foundations/markup.ts";
import { activateOnEnterOrSpace } from "#design/interaction/activateOnEnterOrSpace.ts";
import { CapabilityTest } from "#design/onboarding/CapabilityTest.tsx";
import { capabilityTestProps } from "./capabilityTexts.ts";

/**
 * Decimal, like the megabyte divisor in sizeText, so both units count in powers of ten.
 */
const GIGABYTE = 1_000_000_000;

export interface RuntimeDetailsProps {
  runtime: LocalRuntime;
  /** The key of the selected model. */
  selected: string;
  /** What came of trying out a model, if it is one of this runtime. */
  result: LocalVerifyResult | null;
  /**
   * Takes the full chat endpoint, whereas usageOf below takes the bare base address. Both are
   * strings, so the compiler won't notice if they are swapped.
   */
  onChoose: (endpoint: string, model: string) => void;
  /** What a model is used for. */
  usageOf: (baseUrl: string, model: string) => string;
}

export function RuntimeDetails({ runtime, selected, result, onChoose, usageOf }: RuntimeDetailsProps) {
  const t = useDesktopT();
  const { baseUrl, state, models, timeoutMs } = runtime;
  const isRunning = state === "running";
  // The key has the form base address, "|", model id. The rows below build the same form by hand
  // to find the selected one, so the two must change together.
  const chosen = parseLocalModelKey(selected);
  // If the selected model lives on another runtime, the test falls back to this runtime's first
  // chat model, and to an empty name when it has none.
  const model = (chosen.baseUrl === baseUrl ? chosen.model : chatModelsOf(runtime)[0]?.id) ?? "";
  const endpoint = baseUrl + CHAT_COMPLETIONS_PATH;
  return (
    <div className="ai-runtime-body">
      <div className="ai-line">
        <span className="u-field-label">{t("local.endpoint")}</span>
        <input className="ai-input" type="text" readOnly value={baseUrl} aria-label={t("local.endpoint")} />
        <span className="ai-status" data-tone={isRunning ? "on" : state === "unreachable" ? "warn" : "off"}>
          {isRunning ? t("local.reachable") : t("local.noResponse")}
        </span>
      </div>
      {models.length > 0 && (
        <div className="ai-line" data-top="">
          <span className="u-field-label">{t("local.models")}</span>
          <div>
            {models.map((each) => (
              <ModelRow
                key={each.id}
                model={each}
                usage={usageOf(baseUrl, each.id)}
                isSelected={selected === `${baseUrl}|${each.id}`}
                onChoose={() => onChoose(endpoint, each.id)}
              />
            ))}
          </div>
        </div>
      )}
      {state === "unreachable" && (
        <p className="u-hint">
          {t("local.unreachableHint", { port: URL.parse(baseUrl)?.port ?? "", s: timeoutMs / 1000 })}
        </p>
      )}
      <div className="ai-capability">
        <span className="u-field-label">{t("local.capability")}</span>
        <p className="u-hint">{t("local.capabilityNote")}</p>
        {/* What is known of one model says nothing about another. */}
        <ModelCapability key={model} endpoint={endpoint} model={model} />
      </div>
      {result && <VerifyResult result={result} />}
    </div>
  );
}

interface ModelRowProps {
  model: LocalModel;
  usage: string;
  isSelected: boolean;
  onChoose: () => void;
}

/**
 * One line of the model list. A model that can't chat is still listed, but without role, tab stop
 * or handlers, so neither mouse nor keyboard can choose it.
 */
function ModelRow({ model: { id, sizeBytes, thinking, chat }, usage, isSelected, onChoose }: ModelRowProps) {
  const t = useDesktopT();
  // What the model is used for takes precedence: the note about slow thinking appears only while
  // the usage text is empty.
  const tag = usage || (thinking ? t("local.thinkingSlow") : "");
  const choice = chat
    ? {
        role: "button",
        tabIndex: 0,
        "aria-pressed": isSelected,
        onClick: onChoose,
        onKeyDown: activateOnEnterOrSpace(onChoose),
      }
    : {};
  return (
    <div className="ai-model" data-testid="local-model" data-selected={flagAttr(isSelected)} {...choice}>
      <span className="ai-model-id">{id}</span>
      {tag && <span className="u-tag">{tag}</span>}
      <span className="ai-model-size">{sizeBytes === undefined ? t("local.unknownValue") : sizeText(sizeBytes)}</span>
    </div>
  );
}

/**
 * A component of its own so that the key given by the parent can remount it, which drops the state
 * of the test when the model changes.
 */
function ModelCapability({ endpoint, model }: { endpoint: string; model: string }) {
  const test = useCapabilityTest({ provider: "local", apiKeys: {}, customEndpoint: endpoint, model }, "chat");
  return <CapabilityTest {...capabilityTestProps(useT(), "chat", test)} />;
}

/**
 * Source text and translation are shown after a failure too, beneath the line that says it failed.
 */
function VerifyResult({ result: { ok, sourceText, translation } }: { result: LocalVerifyResult }) {
  const t = useDesktopT();
  return (
    <div ref={showWhole} className="ai-verify" data-testid="local-llm-test-result" data-ok={ok} role="status">
      {!ok && <p className="ai-verify-failed">{t("local.testFailed")}</p>}
      <p>
        <span className="u-field-label">{t("local.sourceText")}</span> {sourceText}
      </p>
      <p>
        <span className="u-field-label">{t("local.translation")}</span> {translation}
      </p>
    </div>
  );
}

/** Scrolls to what a button at the top of the card has added at its end. */
function showWhole(element: HTMLElement | null): void {
  // React passes null when the element goes away. Because this function keeps its identity between
  // renders, the ref fires on mounting and not on each redraw, so the page doesn't jump again
  // later.
  element?.scrollIntoView({ block: "nearest" });
}

/**
 * 4_700_000_000 becomes "4.7 GB" with one decimal, 274_300_000 becomes "274 MB" without any.
 * Exactly 1_000_000_000 already counts as "1.0 GB".
 */
function sizeText(bytes: number): string {
  return bytes >= GIGABYTE ? `${(bytes / GIGABYTE).toFixed(1)} GB` : `${Math.round(bytes / 1_000_000)} MB`;
}
