/**
 * Draws a heading for a group of entries, with an optional count and a rule hidden from screen
 * readers.
 */
export interface GroupHeadingProps {
  text: string;
  /**
   * 0 is shown; only a missing count is left out.
   */
  count?: number;
  first?: boolean;
}

export function GroupHeading({ text, count, first }: GroupHeadingProps) {
  return (
    <div data-testid="group-heading" className="corvane-gh" data-first={first ? "true" : undefined}>
      <span className="corvane-gh-text">{text}</span>
      {count !== undefined && <span className="corvane-gh-count">{count}</span>}
      <span className="corvane-gh-rule" aria-hidden="true" />
    </div>
  );
}
