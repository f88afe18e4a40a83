/*
 * Shows a text that a button switches to its longer form and back. Whether it is open is kept here
 * and starts as closed.
 */
import { useState } from "react";
import { Button } from "../foundations/Button.tsx";
import { cssVars, flagAttr } from "../foundations/markup.ts";

export interface ExpandableTextProps {
  text: string;
  /**
   * Left out, there is no button and `text` isn't clamped.
   */
  expandedText?: string;
  moreLabel: string;
  lessLabel: string;
  testId?: string;
  lines?: number;
}

export function ExpandableText({ text, expandedText, moreLabel, lessLabel, testId, lines = 3 }: ExpandableTextProps) {
  // Survives a change of the texts; if the longer one is gone while this is true, `text` is shown.
  const [expanded, setExpanded] = useState(false);
  return (
    <div
      data-testid="expandable-text"
      data-instance={testId}
      className="expandable-text"
      style={cssVars({ "--expandable-lines": lines })}
    >
      <p className="expandable-text-body" data-clamp={flagAttr(!expanded && expandedText !== undefined)}>
        {expanded ? (expandedText ?? text) : text}
      </p>
      {expandedText && (
        <Button variant="text" size="bare" aria-expanded={expanded} onClick={() => setExpanded(!expanded)}>
          {expanded ? lessLabel : moreLabel}
        </Button>
      )}
    </div>
  );
}
