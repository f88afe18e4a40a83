import type { Theme } from "#core/reader/preferences/themeSchedule.ts";
import { useCompactAttr } from "#design/foundations/sizeClass.ts";

const THEME_CHOICES = [
  { id: "light", label: "Light" },
  { id: "dark", label: "Night" },
] as const;

interface ThemeChipsProps {
  theme: Theme;
  onChange: (theme: Theme) => void;
}

export function ThemeChips({ theme, onChange }: ThemeChipsProps) {
  return (
    <div data-testid="reader-header-parts" className="rhp-wrap" data-part="chips" data-compact={useCompactAttr()}>
      {THEME_CHOICES.map(({ id, label }) => (
        <button
          key={id}
          type="button"
          data-testid={`theme-chip-${id}`}
          className="rhp-chip corvane-ia"
          data-on={id === theme ? "true" : undefined}
          aria-pressed={id === theme}
          onClick={() => onChange(id)}
        >
          {label}
        </button>
      ))}
    </div>
  );
}
