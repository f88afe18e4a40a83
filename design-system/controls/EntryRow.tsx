/*
 * Draws one list item with an icon, a title over an optional subtitle, trailing content and a tool
 * button. Selecting and the tool are two separate buttons side by side, so a press on the tool
 * doesn't also select the entry. The active state comes from the caller and changes only the look.
 */
import type { ReactNode } from "react";
import { actionLabel } from "../foundations/actionLabel.ts";
import { flagAttr } from "../foundations/markup.ts";

export interface EntryRowProps {
  icon?: ReactNode;
  /**
   * Takes the place of `icon` while the row is active; without it `icon` stays.
   */
  activeIcon?: ReactNode;
  title: string;
  subtitle?: string;
  /** The language of the subtitle. */
  language?: string;
  meta?: ReactNode;
  active?: boolean;
  onSelect?: () => void;
  /**
   * `label` is the tooltip as it stands; the accessible name comes from `actionLabel`, which is
   * given both this label and the row's title.
   */
  action?: { icon: ReactNode; label: string; onClick: () => void; testId?: string };
  testId?: string;
}

export function EntryRow({
  icon,
  activeIcon,
  title,
  subtitle,
  language,
  meta,
  active,
  onSelect,
  action,
  testId,
}: EntryRowProps) {
  return (
    <li className="u-contents" data-testid="entry-row">
      <div data-testid="entry-row" data-instance={testId}>
        <div className="corvane-er-row" data-active={active ? "true" : undefined} data-sub={flagAttr(subtitle)}>
          {active && activeIcon ? activeIcon : icon}
          <EntryRowMain title={title} subtitle={subtitle} language={language} onSelect={onSelect} />
          {meta && <span className="corvane-er-trailing">{meta}</span>}
          {action && (
            <button
              type="button"
              data-testid={action.testId}
              className="corvane-er-tool corvane-ia corvane-hit"
              aria-label={actionLabel(action.label, title)}
              title={action.label}
              onClick={action.onClick}
            >
              {action.icon}
            </button>
          )}
        </div>
      </div>
    </li>
  );
}

type EntryRowMainProps = Pick<EntryRowProps, "title" | "subtitle" | "language" | "onSelect">;

function EntryRowMain({ title, subtitle, language, onSelect }: EntryRowMainProps) {
  const texts = (
    <>
      <span className="corvane-er-title">{title}</span>
      {subtitle && (
        <span className="corvane-er-sub" lang={language}>
          {subtitle}
        </span>
      )}
    </>
  );
  // Without a handler the texts stay a plain span, so that no button that does nothing takes the
  // focus.
  if (onSelect === undefined) return <span className="corvane-er-stack">{texts}</span>;
  return (
    <button type="button" data-testid="entry-row-open" className="corvane-er-stack corvane-ia" onClick={onSelect}>
      {texts}
    </button>
  );
}
