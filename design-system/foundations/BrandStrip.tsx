/*
 * Shows the brand name as a button, with an optional logo and beta mark. A known paper passed in
 * wins over the surrounding one.
 */
import { flagAttr } from "./markup.ts";
import { usePaperOr } from "./PaperContext.ts";

export interface BrandStripProps {
  logoSrc?: string;
  showBeta?: boolean;
  size?: string;
  compact?: boolean;
  paper?: string;
  onLogo?: () => void;
}

/**
 * The logo needs a source and a size other than "xs". showBeta changes the spoken name along with
 * the visible mark, so the two agree.
 */
export function BrandStrip({ logoSrc, showBeta = true, size, compact, paper, onLogo }: BrandStripProps) {
  return (
    <div className="u-contents">
      <button
        type="button"
        data-testid="brand-strip"
        className="brand-strip corvane-ia"
        data-size={size}
        data-compact={flagAttr(compact)}
        data-paper={usePaperOr(paper)}
        aria-label={showBeta ? "Corvane Beta" : "Corvane"}
        onClick={onLogo}
      >
        {logoSrc !== undefined && size !== "xs" && <img className="brand-strip-logo" src={logoSrc} alt="" />}
        <span className="brand-strip-word">Corvane</span> {showBeta && <span className="brand-strip-beta">Beta</span>}
      </button>
    </div>
  );
}
