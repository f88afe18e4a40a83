/*
 * Lists colours with their meanings as toggle buttons. On or off is held by the owner: a press
 * only reports the id, and the look changes when `items` comes back with a new `enabled`.
 */
import { cssVars, mergeClassNames } from "../foundations/markup.ts";

export interface SwatchLegendItem {
  /**
   * Must be unique in the list, as it is the React key and the argument of `onToggle`.
   */
  id: string;
  color: string;
  label: string;
  title?: string;
  enabled: boolean;
}

export interface SwatchLegendProps {
  items: SwatchLegendItem[];
  onToggle: (id: string) => void;
  className?: string;
}

/** What the colours on the page mean; each one can be turned off. */
export function SwatchLegend({ items, onToggle, className }: SwatchLegendProps) {
  return (
    <div data-testid="swatch-legend" data-interactive="" className={mergeClassNames("swatch-legend", className)}>
      {items.map(({ id, color, label, title, enabled }) => (
        <button
          key={id}
          type="button"
          data-testid={`swatch-${id}`}
          className="swatch-legend-item corvane-ia"
          data-enabled={enabled ? "true" : undefined}
          aria-pressed={enabled}
          title={title}
          style={cssVars({ "--swatch-color": color })}
          onClick={(event) => {
            // Keeps the press from also reaching click handlers on elements around the legend.
            event.stopPropagation();
            onToggle(id);
          }}
        >
          <span className="swatch-legend-dot" aria-hidden="true" />
          {label}
        </button>
      ))}
    </div>
  );
}
