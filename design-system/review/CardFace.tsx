import type { ReactNode } from "react";
import { cssVars, flagAttr } from "../foundations/markup.ts";
import { usePaperOr } from "../foundations/PaperContext.ts";

export interface CardFaceProps {
  /** The part of speech; without it there is no head. */
  pos?: string;
  posCategory?: string | null;
  /** The title of the word's book. */
  book?: string | null;
  /** The book's language. */
  language?: string;
  /** What stands at the foot of the card. */
  hint?: ReactNode;
  flat?: boolean;
  surface?: string;
  paper?: string;
  body?: "center";
  size?: string;
  children?: ReactNode;
}

/** A review card that isn't turned: it is answered in place. */
export function CardFace({
  pos,
  posCategory,
  book,
  language,
  hint,
  flat,
  surface,
  paper,
  body,
  size,
  children,
}: CardFaceProps) {
  return (
    <div
      data-testid="card-face"
      className="card-face"
      data-pos={posCategory ?? undefined}
      data-flat={flagAttr(flat)}
      data-paper={usePaperOr(paper)}
      data-body={body}
      data-size={size}
      style={cssVars({ "--card-face-surface": surface })}
    >
      {pos && (
        <div className="card-face-head">
          <span className="card-face-pos">{pos}</span>
          {book && (
            <span className="card-face-book" lang={language}>
              {book}
            </span>
          )}
        </div>
      )}
      <div className="card-face-body">{children}</div>
      {hint}
    </div>
  );
}

export function CardFaceHint({ children }: { children: ReactNode }) {
  return <div className="card-face-hint">{children}</div>;
}
