/*
 * Draws a short note as one paragraph, with a small decorative icon before it when a URL is given.
 */
import { IconSlot } from "../foundations/IconSlot.tsx";
import { cssUrl, cssVars, flagAttr, mergeClassNames } from "../foundations/markup.ts";
import { usePaperOr } from "../foundations/PaperContext.ts";

export interface NoteBlockProps {
  text: string;
  /**
   * When empty or left out, the icon's slot goes too, not just the picture.
   */
  iconUrl?: string;
  /**
   * Ends up in data-instance, since data-testid is fixed to the same name for each note.
   */
  testId?: string;
  className?: string;
  accent?: boolean;
  paper?: string;
}

export function NoteBlock({ text, iconUrl, testId, className, accent, paper }: NoteBlockProps) {
  return (
    <div
      data-testid="note-block"
      data-instance={testId}
      className={mergeClassNames("note-block", className)}
      data-accent={flagAttr(accent)}
      data-paper={usePaperOr(paper)}
    >
      {iconUrl && (
        <span className="note-block-icon" aria-hidden="true">
          <IconSlot size={14}>
            <span className="note-block-glyph" style={cssVars({ "--nb-glyph": cssUrl(iconUrl) })} />
          </IconSlot>
        </span>
      )}
      <p className="note-block-text">{text}</p>
    </div>
  );
}
