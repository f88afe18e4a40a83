/*
 * Supplies the parts of the AI settings: a choice of provider, a save button, wrappers for
 * sections, and help with links to the providers. Values and callbacks come from the caller, and
 * choosing or saving is only reported back. `ApiHelp` alone keeps state, an open flag driven by
 * the pointer, the focus and the Escape key. Its pop-up is always rendered, and the flag reaches
 * the style sheet as an attribute on the wrapper.
 */
import { type ReactNode, type Ref, useEffect, useState } from "react";
import { flagAttr } from "../foundations/markup.ts";
import { usePaper, usePaperOr } from "../foundations/PaperContext.ts";
import { listenForEscape } from "../interaction/escapeKey.ts";
import { SettingsControls } from "../settings/SettingsControls.tsx";

/**
 * `key` has to be unique, since the compact picker finds the choice again by it. `tag` and `note`
 * appear only in the compact picker.
 */
export interface ProviderChoice {
  key: string;
  label: string;
  tag?: string;
  note?: string;
  selected: boolean;
  pick: () => void;
}

export interface ProviderPickerProps {
  compact?: boolean;
  choices: readonly ProviderChoice[];
  label: string;
}

export function ProviderPicker({ compact, choices, label }: ProviderPickerProps) {
  // The row of buttons marks each choice by its own `selected`, so it relies on the caller to set
  // just one.
  if (!compact) {
    return (
      // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out in rows
      <div className="ai-providers" data-testid="provider-selector" role="group" aria-label={label}>
        {choices.map(({ key, label, selected, pick }) => (
          <ProviderButton key={key} providerKey={key} label={label} active={selected} onClick={pick} />
        ))}
      </div>
    );
  }
  // Takes the first selected choice; with none, the control gets an empty value and no hint. A
  // change comes back as a key, which is looked up to call that choice's `pick`, and an unknown
  // key does nothing. A label "A" with the tag "B" is listed as "A · B".
  const selected = choices.find((choice) => choice.selected);
  return (
    <div className="ai-provider-pick">
      <SettingsControls
        testId="provider-selector"
        label={label}
        value={selected?.key ?? ""}
        options={choices.map(({ key, label, tag }) => ({ id: key, name: tag ? `${label} · ${tag}` : label }))}
        hint={selected?.note}
        onChange={(key) => choices.find((choice) => choice.key === key)?.pick()}
      />
    </div>
  );
}

interface ProviderButtonProps {
  providerKey: string;
  label: string;
  active: boolean;
  onClick: () => void;
}

function ProviderButton({ providerKey, label, active, onClick }: ProviderButtonProps) {
  // `aria-pressed` tells assistive technology what `data-active` tells the style sheet, so both
  // have to come from the same value.
  return (
    <button
      type="button"
      data-testid="provider-btn"
      data-provider={providerKey}
      className="ai-provider corvane-ia"
      data-active={flagAttr(active)}
      aria-pressed={active}
      onClick={onClick}
    >
      {label}
    </button>
  );
}

export interface AiSaveButtonProps {
  /**
   * Only sets an attribute for the style: the button stays clickable, and a text such as "Saved"
   * has to come from the caller as `children`.
   */
  saved?: boolean;
  onClick: () => void;
  children: ReactNode;
  testId?: string;
}

export function AiSaveButton({ saved, onClick, children, testId }: AiSaveButtonProps) {
  return (
    <button
      type="button"
      data-testid={testId}
      className="ai-save corvane-ia"
      data-saved={flagAttr(saved)}
      onClick={onClick}
    >
      {children}
    </button>
  );
}

/**
 * Exported like the class below, so that markup outside these components can use the same name
 * without repeating the string.
 */
export const AI_SECTION_CLASS = "ai-section";
/** The class of a block inside the section. */
export const AI_BLOCK_CLASS = "ai-block";

export interface TranslationSettingsSectionProps {
  compact?: boolean;
  layout?: string;
  paper?: string;
  children?: ReactNode;
}

export function TranslationSettingsSection({ compact, layout, paper, children }: TranslationSettingsSectionProps) {
  return (
    <div
      data-testid="translation-settings"
      className={AI_SECTION_CLASS}
      data-layout={layout}
      data-compact={flagAttr(compact)}
      data-paper={usePaperOr(paper)}
    >
      {children}
    </div>
  );
}

export function AiSectionTitle({ children }: { children?: ReactNode }) {
  return <span className="u-title">{children}</span>;
}

export interface FeatureProvidersProps {
  layout?: string;
  paper?: string;
  children?: ReactNode;
}

export function FeatureProviders({ layout, paper, children }: FeatureProvidersProps) {
  return (
    <div
      data-testid="feature-providers"
      className="settings-subfields"
      data-layout={layout}
      data-paper={usePaperOr(paper)}
    >
      {children}
    </div>
  );
}

/**
 * The label is not derived from the tone, so the caller has to keep the two in step.
 */
export function FeatureProviderTag({ label, tone }: { label: string; tone: "local" | "cloud" }) {
  return (
    <span className="fp-tag" data-tone={tone}>
      {label}
    </span>
  );
}

export interface ApiHelpPopProps {
  title: string;
  tip?: string;
  /** One `ProviderConsoleRow` for each provider. */
  children?: ReactNode;
  /**
   * Leads to the pop-up's own element. `ApiHelp` passes it on with the rest of the props, so there
   * too it is the pop-up and not the wrapper.
   */
  ref?: Ref<HTMLDivElement>;
}

/** Help that is shown while its label is under the pointer or has the focus. */
export function ApiHelp({ label, ...pop }: ApiHelpPopProps & { label: string }) {
  const [isOpen, setOpen] = useState(false);
  useEffect(() => {
    // The key is listened for only while the help is open. What `listenForEscape` returns is the
    // effect's cleanup, so the listener goes when the help closes or unmounts.
    if (!isOpen) return;
    // The key closes nothing else: the dialog around the help may hold what was typed.
    return listenForEscape({ onEscape: () => setOpen(false), exclusive: true });
  }, [isOpen]);
  // Pointer and focus each hold the help open, so the loss of one has to check the other. If the
  // label has the focus and the pointer passes over and leaves, the help stays until the blur.
  // Focus moving from the label to a link inside also keeps it open, as `relatedTarget` is still
  // within the wrapper. When the focus goes to no element, `relatedTarget` is null and only the
  // hover counts. After Escape, the next enter or focus event opens it again.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only the help inside is used
    <div
      className="ai-help-tip"
      data-testid="api-help"
      data-paper={usePaper()}
      data-open={flagAttr(isOpen)}
      onMouseEnter={() => setOpen(true)}
      onFocus={() => setOpen(true)}
      onMouseLeave={({ currentTarget }) => setOpen(currentTarget.contains(document.activeElement))}
      onBlur={({ currentTarget, relatedTarget }) =>
        setOpen(currentTarget.contains(relatedTarget) || currentTarget.matches(":hover"))
      }
    >
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the focus opens what hangs below */}
      <span className="ai-help" tabIndex={0}>
        <span className="ai-help-icon" aria-hidden="true" />
        <span className="ai-help-link">{label}</span>
      </span>
      <ApiHelpPop {...pop} />
    </div>
  );
}

export function ApiHelpPop({ title, tip, children, ref }: ApiHelpPopProps) {
  return (
    <div ref={ref} className="ai-help-pop" role="tooltip" data-testid="api-help-pop">
      <span className="u-title">{title}</span>
      <div className="ai-cloud-table">{children}</div>
      {tip && <span className="el-section-title">{tip}</span>}
    </div>
  );
}

export interface ProviderConsoleRowProps {
  name: string;
  href: string;
  label: string;
  note?: string;
  externalIcon?: ReactNode;
}

export function ProviderConsoleRow({ name, href, label, note, externalIcon }: ProviderConsoleRowProps) {
  // The link opens a new tab, and `rel` keeps the opened page from getting a handle on this window
  // or a referrer.
  return (
    <div className="ai-cloud-row">
      <span className="ai-cloud-name">{name}</span>
      <a className="ai-help-link" href={href} target="_blank" rel="noopener noreferrer">
        {label} {externalIcon}
      </a>
      {note && <span className="ai-cloud-masked">{note}</span>}
    </div>
  );
}
