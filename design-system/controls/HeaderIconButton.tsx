/*
 * Draws a button that has no content of its own: the icon reaches the stylesheet as the variable
 * `--hib-icon`. Its name must therefore come from `ariaLabel` or `title`.
 */
import { cssUrl, cssVars, flagAttr } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";

export interface HeaderIconButtonProps {
  iconUrl: string;
  onClick: () => void;
  title?: string;
  /**
   * Wins over `title` as the accessible name, while the tooltip stays `title`.
   */
  ariaLabel?: string;
  box?: "touch";
  /** The button is drawn as turned off only when this is exactly false. */
  active?: boolean;
  testId?: string;
}

export function HeaderIconButton({ iconUrl, onClick, title, ariaLabel, box, active, testId }: HeaderIconButtonProps) {
  return (
    <button
      type="button"
      data-testid="header-icon-button"
      data-instance={testId}
      data-box={box}
      data-off={flagAttr(active === false)}
      data-paper={usePaper()}
      className="header-icon-button corvane-ia"
      aria-label={ariaLabel ?? title}
      title={title}
      style={cssVars({ "--hib-icon": cssUrl(iconUrl) })}
      onClick={onClick}
    />
  );
}
