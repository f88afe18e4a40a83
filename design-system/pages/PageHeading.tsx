/*
 * Renders the head of a page and turns each action it is given into a button. `PageHeading`
 * completes its props with `DEFAULTS`, then writes the state that styles can select on into data
 * attributes, so it holds no state itself. Optional pieces such as the back button, subtitle, meta
 * and action group are left out when their prop is empty. Each action goes to `PageHeadingButton`,
 * which decides between visible text and an icon with a spoken name.
 */
import type { ComponentProps } from "react";
import { Icon } from "../foundations/Icon.tsx";
import { iconCssUrl } from "../foundations/icons.ts";
import { cssVars, flagAttr, mergeClassNames, mergeDefaults, slugOf } from "../foundations/markup.ts";
import { usePaperOr } from "../foundations/PaperContext.ts";

export interface PageHeadingAction {
  /**
   * Also the React key, so the labels within one heading must differ. Without a `testId` it gives
   * the test id too: "Rename the book" becomes `page-action-rename-the-book`.
   */
  label: string;
  go: () => void;
  /** A name of the icon set. */
  icon?: string;
  /**
   * Only "icon" makes use of `icon`; the other variants show the label and ignore it.
   */
  variant?: "ghost" | "primary" | "icon";
  testId?: string;
}

export interface PageHeadingProps extends Omit<ComponentProps<"header">, "title"> {
  title: string;
  subtitle?: string;
  meta?: string;
  variant?: string;
  paper?: "light" | "night";
  actions?: PageHeadingAction[];
  onBack?: () => void;
}

const DEFAULTS = { variant: "inline", actions: [] as PageHeadingAction[] };

export function PageHeading(props: PageHeadingProps) {
  // `className` is taken out here because `rest` is spread last and would otherwise replace the
  // merged class. Other attributes from the caller, such as `data-testid`, do replace the ones set
  // here.
  const { title, subtitle, meta, variant, paper, actions, onBack, className, ...rest } = mergeDefaults(props, DEFAULTS);
  const bar = variant === "bar";
  return (
    <header
      data-testid="page-heading"
      className={mergeClassNames("page-heading", className)}
      data-paper={usePaperOr(paper) ?? "light"}
      data-variant={variant}
      data-bar={flagAttr(bar)}
      data-sub={flagAttr(bar && subtitle)}
      {...rest}
    >
      {onBack && (
        <button
          type="button"
          data-testid="page-heading-back"
          className="page-heading-back corvane-ia"
          aria-label="Back"
          onClick={onBack}
        >
          <Icon name="arrow-left" size={18} />
        </button>
      )}
      <div className="page-heading-titles">
        <h1 className="page-heading-title" title={title}>
          {title}
        </h1>
        {subtitle && <p className="page-heading-subtitle">{subtitle}</p>}
      </div>
      {meta && <p className="page-heading-meta">{meta}</p>}
      {actions.length > 0 && (
        <div className="page-heading-actions">
          {actions.map((action) => (
            <PageHeadingButton key={action.label} {...action} />
          ))}
        </div>
      )}
    </header>
  );
}

function PageHeadingButton({ label, go, icon, variant = "ghost", testId }: PageHeadingAction) {
  // An icon button shows no text, so its label moves to `aria-label` and the tooltip. "Share" with
  // the icon "share-2" renders an empty button that is still announced as "Share".
  const iconOnly = variant === "icon";
  return (
    <button
      type="button"
      data-testid={testId ?? `page-action-${slugOf(label)}`}
      className="page-heading-action corvane-ia"
      data-kind={variant}
      data-variant={variant}
      aria-label={iconOnly ? label : undefined}
      title={iconOnly ? label : undefined}
      style={iconOnly && icon ? cssVars({ "--ph-icon": iconCssUrl(icon) }) : undefined}
      onClick={go}
    >
      {iconOnly ? null : label}
    </button>
  );
}
