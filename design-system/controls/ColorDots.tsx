/*
 * Draws a row of colour buttons with an optional label before it and a readout and a Reset button
 * after it. The selection is the caller's: a press reports the option's key, and the mark moves
 * when `selectedKey` changes. Since a dot has no text, its name for screen readers comes from the
 * option's label or, without one, from the function in ColorNameContext.
 */
import { useContext } from "react";
import { ColorNameContext } from "../foundations/ColorNameContext.ts";
import { cssVars, flagAttr } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";

export interface ColorDotsProps {
  options: readonly { key: string; color: string; label?: string }[];
  selectedKey: string | null;
  onSelect: (key: string) => void;
  testIdPrefix?: string;
  /**
   * Ignored when `size` is 30, which is tested first.
   */
  compact?: boolean;
  /** 30 draws swatches in place of dots. */
  size?: number;
  label?: string;
  readout?: string;
  onReset?: () => void;
  resetTestId?: string;
  dim?: boolean;
}

export function ColorDots({
  options,
  selectedKey,
  onSelect,
  testIdPrefix,
  compact,
  size,
  label,
  readout,
  onReset,
  resetTestId,
  dim,
}: ColorDotsProps) {
  const nameOf = useContext(ColorNameContext);
  // `label` here is the option's own and hides the label of the whole row. Only a missing label is
  // looked up by colour; an empty one is kept.
  const names = options.map(({ label, color }) => label ?? nameOf(color));
  /** Several shades may have one name. */
  const nameAt = (at: number) => {
    // Counts the equal names up to and including this place. With the names Red, Blue, Red, place
    // 0 counts 1 and stays Red, while place 2 counts 2 and becomes Red 2.
    const number = names.slice(0, at + 1).filter((name) => name === names[at]).length;
    return number > 1 ? `${names[at]} ${number}` : names[at];
  };
  return (
    <div
      data-testid="color-dots"
      {...(label && { role: "group", "aria-label": label })}
      className="cdots"
      data-size={size === 30 ? "swatch" : compact ? "dot-compact" : "dot"}
      data-dim={flagAttr(dim)}
      data-paper={usePaper()}
    >
      {label && <span className="cdots-label">{label}</span>}
      <div className="cdots-row">
        {options.map((option, at) => (
          <button
            key={option.key}
            type="button"
            data-testid={testIdPrefix && `${testIdPrefix}-${option.key}`}
            className="cdots-swatch corvane-ia corvane-hit"
            data-on={flagAttr(option.key === selectedKey)}
            aria-pressed={option.key === selectedKey}
            aria-label={nameAt(at)}
            style={cssVars({ "--cdot": option.color })}
            onClick={() => onSelect(option.key)}
          />
        ))}
      </div>
      {readout && <span className="cdots-readout">{readout}</span>}
      {onReset && (
        <button type="button" data-testid={resetTestId} className="cdots-reset corvane-ia" onClick={onReset}>
          Reset
        </button>
      )}
    </div>
  );
}
