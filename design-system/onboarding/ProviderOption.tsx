/*
 * Draws a provider as a toggle button with a radio mark, a name, and an optional tag and note. It
 * keeps no selection: the parent passes selected to each option and changes it when onPick fires,
 * so having just one chosen in a group is the parent's task.
 */
import { cssVars, flagAttr, mergeClassNames } from "../foundations/markup.ts";

export interface ProviderOptionProps {
  /**
   * Only labels the button for tests and styles; it isn't handed to onPick.
   */
  providerKey: string;
  label: string;
  /**
   * Without a tag its tone, colour and place have no effect, because they sit on the tag's own
   * element.
   */
  tag?: string;
  /** Puts the tag at the end of the row. */
  tagRight?: boolean;
  /** The name of the CSS variable that colours the tag. */
  tagColor?: `--${string}`;
  tone?: "ok" | "warn";
  note?: string;
  selected?: boolean;
  disabled?: boolean;
  layout?: "stacked" | "inline";
  onPick?: () => void;
  className?: string;
}

export function ProviderOption(props: ProviderOptionProps) {
  return (
    <div data-testid="provider-option" className="u-contents">
      <ProviderOptionButton {...props} />
    </div>
  );
}

/**
 * The default for selected keeps aria-pressed at true or false; undefined would drop the
 * attribute, and the button would no longer be announced as a toggle. A tagColor of --x reaches
 * the style as var(--x).
 */
export function ProviderOptionButton({
  providerKey,
  label,
  tag,
  tagRight,
  tagColor,
  tone,
  note,
  selected = false,
  disabled,
  layout = "stacked",
  onPick,
  className,
}: ProviderOptionProps) {
  return (
    <button
      type="button"
      data-testid="provider-btn"
      data-provider={providerKey}
      className={mergeClassNames("provopt corvane-ia", className)}
      data-active={selected}
      data-on={flagAttr(selected)}
      data-selected={selected ? "true" : undefined}
      data-layout={layout}
      aria-pressed={selected}
      disabled={disabled}
      onClick={onPick}
    >
      <span className="provopt-radio" aria-hidden="true" />
      <span className="provopt-body">
        <span className="provopt-head">
          <span className="u-title-sm">{label}</span>
          {tag && (
            <span
              className="provopt-tag"
              data-tone={tone}
              data-right={flagAttr(tagRight)}
              style={cssVars({ "--provopt-tag-ink": tagColor && `var(${tagColor})` })}
            >
              {tag}
            </span>
          )}
        </span>
        {note && <span className="u-hint provopt-note">{note}</span>}
      </span>
    </button>
  );
}
