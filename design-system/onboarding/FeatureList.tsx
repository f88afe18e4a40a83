/*
 * Draws a list of features, each with an icon, an optional title and a body; the icon reaches the
 * style sheet as the variable `--fl-icon`.
 */
import { iconCssUrl } from "../foundations/icons.ts";
import { cssVars, flagAttr, mergeClassNames } from "../foundations/markup.ts";

export interface FeatureListItem {
  icon?: string;
  title?: string;
  body: string;
}

export function FeatureList({ items, className }: { items: readonly FeatureListItem[]; className?: string }) {
  // The key is the title, or the body where the title is missing or empty, so these have to differ
  // between items.
  return (
    <div data-testid="feature-list" className={mergeClassNames("corvane-fl", className)}>
      {items.map((item) => (
        <FeatureListRow key={item.title || item.body} {...item} />
      ))}
    </div>
  );
}

/**
 * The circle stands in only for an icon that is left out, not for an empty name.
 */
function FeatureListRow({ icon = "circle", title, body }: FeatureListItem) {
  return (
    <div className="corvane-fl-row" data-titled={flagAttr(title)}>
      <span className="corvane-fl-icon" aria-hidden="true" style={cssVars({ "--fl-icon": iconCssUrl(icon) })} />
      <div className="corvane-fl-text">
        {title && <span className="u-title-sm">{title}</span>}
        <span className="corvane-fl-body">{body}</span>
      </div>
    </div>
  );
}
