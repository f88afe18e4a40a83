/*
 * Renders the settings navigation as a labelled landmark with a button for each entry. Neither
 * part tracks which entry is current: the caller sets `active` on the items and changes it in
 * response to `onSelect`.
 */
import type { ReactNode } from "react";
import { cssUrl, cssVars, flagAttr } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";

export interface SettingsNavProps {
  label: string;
  children?: ReactNode;
  navPad?: string;
  variant?: "sidebar" | "list";
  instance?: string;
  spacing?: "page" | "flush";
}

export function SettingsNav({ label, children, navPad, variant = "sidebar", instance, spacing }: SettingsNavProps) {
  return (
    <nav
      data-testid="settings-nav"
      data-instance={instance}
      className="settings-nav"
      aria-label={label}
      data-paper={usePaper()}
      data-variant={variant}
      data-spacing={spacing}
      style={cssVars({ "--snav-pad": navPad })}
    >
      {children}
    </nav>
  );
}

export interface SettingsNavItemProps {
  testId?: string;
  label: string;
  /**
   * Reaches the stylesheet as a custom property on the button, and the empty icon span is there to
   * be painted with it. Without a URL the span is left out.
   */
  iconUrl?: string;
  /**
   * Tested for truthiness, so a count of 0 shows no badge, while a text such as "BETA" or a count
   * of 3 does.
   */
  badge?: string | number;
  active?: boolean;
  onSelect: () => void;
}

export function SettingsNavItem({ testId, label, iconUrl, badge, active = false, onSelect }: SettingsNavItemProps) {
  return (
    <button
      type="button"
      data-testid={testId}
      className="settings-nav-item corvane-ia"
      data-active={active ? "true" : "false"}
      data-on={flagAttr(active)}
      aria-current={active ? "page" : undefined}
      style={cssVars({ "--snav-icon": cssUrl(iconUrl) })}
      onClick={onSelect}
    >
      {iconUrl && <span className="settings-nav-icon" aria-hidden="true" />}
      <span className="settings-nav-label">{label}</span>
      {badge ? <span className="snav-badge">{badge}</span> : null}
    </button>
  );
}
