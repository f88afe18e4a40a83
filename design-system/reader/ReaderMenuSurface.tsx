/*
 * Renders a menu as a surface with an optional header, a list of items and an optional footer.
 * `useMenuFocus` gets the surface's element, and `walkWithArrows` hears the keys that bubble up
 * from the items, so an item needs only its click handler. The footer lies outside the list but
 * inside the surface, so keys pressed in it arrive there too.
 */
import type { ReactNode } from "react";
import { Icon } from "../foundations/Icon.tsx";
import { flagAttr } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";
import { walkWithArrows } from "../interaction/arrowKeys.ts";
import { useMenuFocus } from "../interaction/useMenuFocus.ts";

export interface ReaderMenuSurfaceProps {
  testId: string;
  listTestId?: string;
  tourTarget?: string;
  /** What the menu is called when it is read aloud. */
  label?: string;
  /** Whose menu it is. */
  userName?: string;
  email?: string;
  /** The menu's `ReaderMenuItem`s. */
  children: ReactNode;
  /** What stands below the items. */
  footer?: ReactNode;
}

/** The menu that hangs from a header's button on wide layouts. */
export function ReaderMenuSurface({
  testId,
  listTestId,
  tourTarget,
  label,
  userName,
  email,
  children,
  footer,
}: ReaderMenuSurfaceProps) {
  // One of the two is enough. With an empty name and no email this is false, and both the header
  // and the list's `data-after-header` mark go away.
  const hasHeader = Boolean(userName || email);
  return (
    <div
      ref={useMenuFocus()}
      role="menu"
      tabIndex={-1}
      aria-label={label}
      data-testid={testId}
      data-tour-target={tourTarget}
      className="rms-surface"
      data-paper={usePaper()}
      onKeyDown={walkWithArrows}
    >
      {hasHeader && (
        <div className="rms-header">
          {userName && <p className="rms-name">{userName}</p>}
          {email && <p className="rms-email">{email}</p>}
        </div>
      )}
      <div className="rms-list" data-testid={listTestId} data-after-header={flagAttr(hasHeader)}>
        {children}
      </div>
      {footer}
    </div>
  );
}

export interface ReaderMenuItemProps {
  testId: string;
  /** The icon's name. */
  icon: string;
  label: string;
  /**
   * Part of the button's text, so it is read aloud together with the label.
   */
  badge?: string;
  onClick: () => void;
}

export function ReaderMenuItem({ testId, icon, label, badge, onClick }: ReaderMenuItemProps) {
  return (
    <button
      type="button"
      role="menuitem"
      data-testid={testId}
      className="rhp-item corvane-ia"
      data-paper={usePaper()}
      onClick={onClick}
    >
      <Icon name={icon} size={15} className="rhp-item-icon" />
      {label}
      {badge && <span className="rhp-item-badge">{badge}</span>}
    </button>
  );
}
