import type { Theme } from "#core/reader/preferences/themeSchedule.ts";
import { THEME_CHOICES } from "#design/foundations/appearance.ts";
import { useCompactAttr } from "#design/foundations/sizeClass.ts";

interface ThemeChipsProps {
  theme: Theme;
  onChange: (theme: Theme) => void;
  /** Whether the chips stand among the items of a menu. */
  inMenu?: boolean;
}

export function ThemeChips({ theme, onChange, inMenu }: ThemeChipsProps) {
  return (
    <div data-testid="reader-header-parts" className="rhp-wrap" data-part="chips" data-compact={useCompactAttr()}>
      {THEME_CHOICES.map(({ id, label }) => (
        <button
          key={id}
          type="button"
          data-testid={`theme-chip-${id}`}
          className="rhp-chip corvane-ia"
          data-on={id === theme ? "true" : undefined}
          {...(inMenu ? { role: "menuitemradio", "aria-checked": id === theme } : { "aria-pressed": id === theme })}
          onClick={() => onChange(id)}
        >
          {label}
        </button>
      ))}
    </div>
  );
}
