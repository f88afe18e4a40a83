/*
 * Builds a texture picker from a labelled grid, one swatch for no texture and one for each
 * texture. The grid takes its swatches as children and knows nothing of the choice, so the caller
 * must keep `active`, the grid's `name` and the click handlers in step with one state.
 */
import type { ReactNode } from "react";
import { cssVars, flagAttr } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";

export interface TextureSwatchesProps {
  label: string;
  /** The name of the current texture. */
  name?: string;
  children?: ReactNode;
}

export function TextureSwatches({ label, name, children }: TextureSwatchesProps) {
  return (
    <div className="texture-swatch" data-paper={usePaper()}>
      <p className="u-field-label">{label}</p>
      <div data-testid="settings-reader-texture-grid" className="texture-swatch-grid">
        {children}
      </div>
      <p className="u-hint">{name}</p>
    </div>
  );
}

export interface TextureNoneSwatchProps {
  /**
   * Leaving it out counts as not pressed: `Boolean` turns undefined into false, so `aria-pressed`
   * is still written and the button stays a toggle for assistive technology.
   */
  active?: boolean;
  /** The page colour. */
  bg: string;
  label: string;
  onClick: () => void;
}

export function TextureNoneSwatch({ active, bg, label, onClick }: TextureNoneSwatchProps) {
  return (
    <button
      type="button"
      data-testid="settings-reader-texture-none"
      className="texture-swatch-cell corvane-ia"
      data-on={flagAttr(active)}
      aria-pressed={Boolean(active)}
      style={cssVars({ "--tex-bg": bg })}
      onClick={onClick}
    >
      <span className="texture-swatch-none">{label}</span>
    </button>
  );
}

export interface TextureSwatchProps extends TextureNoneSwatchProps {
  /**
   * An empty id is treated like a missing one, and the `data-tex` attribute is then left off.
   */
  texId?: string;
  testId?: string;
}

/**
 * The swatch has no text inside, so the label serves both as tooltip and as accessible name.
 */
export function TextureSwatch({ texId, bg, active, label, testId, onClick }: TextureSwatchProps) {
  return (
    <button
      type="button"
      data-testid="texture-swatch"
      data-instance={testId}
      className="texture-swatch-cell corvane-ia"
      data-tex={texId || undefined}
      data-on={flagAttr(active)}
      aria-pressed={Boolean(active)}
      title={label}
      aria-label={label}
      style={cssVars({ "--tex-bg": bg })}
      onClick={onClick}
    />
  );
}
