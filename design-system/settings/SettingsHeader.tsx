/*
 * Provides the header container of the settings and a ready title bar that fills it with a back
 * button and the page heading. The bar keeps no state: a press on the button just calls `onBack`.
 */
import type { ReactNode } from "react";
import { Icon } from "../foundations/Icon.tsx";
import { IconSlot } from "../foundations/IconSlot.tsx";
import { PageHeading } from "../pages/PageHeading.tsx";

export function SettingsHeader({ children }: { children?: ReactNode }) {
  return (
    <div data-testid="settings-header" className="settings-header">
      {children}
    </div>
  );
}

export interface SettingsTitleBarProps {
  title: string;
  /**
   * The button holds nothing but an arrow icon, so this text is its accessible name and is not
   * seen on the page.
   */
  backLabel: string;
  onBack: () => void;
}

export function SettingsTitleBar({ title, backLabel, onBack }: SettingsTitleBarProps) {
  return (
    <SettingsHeader>
      <button
        type="button"
        data-testid="settings-mobile-back"
        data-narrow-only=""
        className="corvane-tap settings-back corvane-ia"
        aria-label={backLabel}
        onClick={onBack}
      >
        <span className="sc-host">
          <IconSlot size={20}>
            <Icon name="arrow-left" size={20} />
          </IconSlot>
        </span>
      </button>
      <PageHeading variant="bar" title={title} />
    </SettingsHeader>
  );
}
