import { cssVars, flagAttr } from "../foundations/markup.ts";
import type { CoverArt } from "./coverArt.ts";
import { coverArtVars, coverTitleVars } from "./coverArtVars.ts";

export interface GeneratedCoverArtProps {
  seed: CoverArt;
  title: string;
  author?: string | null;
  /** The language of the book: Chinese, Japanese and Korean draw the same characters differently. */
  language?: string;
  /** Whether the title and the author are set on the cover. */
  showType?: boolean;
  showHalftone?: boolean;
  /** Size of a dot's cell in px. */
  halftoneScale?: number;
  halftoneStrength?: number;
  /** A photo that covers the art; when it can't be loaded, `onError` is the moment to take it away. */
  src?: string | null;
  onError?: () => void;
  paper?: string;
}

const SMALL_GHOST_PX = 40;

export function GeneratedCoverArt({
  seed,
  title,
  author,
  language,
  showType,
  showHalftone = true,
  halftoneScale,
  halftoneStrength,
  src,
  onError,
  paper,
}: GeneratedCoverArtProps) {
  return (
    <div
      data-testid="generated-cover-art"
      className="gen-cover"
      lang={language}
      data-script={seed.script}
      data-paper={paper}
      style={cssVars({
        ...coverArtVars(seed),
        ...coverTitleVars(title),
        "--gca-dot": halftoneScale === undefined ? undefined : `${halftoneScale}px`,
        "--gca-strength": halftoneStrength,
      })}
    >
      <span className="gca-diffusion" aria-hidden="true" />
      <span className="gca-noise" aria-hidden="true" />
      <span
        className="gca-ghost"
        aria-hidden="true"
        data-latin={flagAttr(seed.ghostLatin)}
        data-accented={flagAttr(seed.initial.normalize("NFD").length > 1)}
        data-small={flagAttr(seed.ghostSize < SMALL_GHOST_PX)}
      >
        {seed.initial}
      </span>
      {showType && (
        <div className="gca-type">
          <span className="gca-title" data-testid="cover-title">
            {title}
          </span>
          <span className="gca-rule" aria-hidden="true" />
          {author && <span className="gca-author">{author}</span>}
        </div>
      )}
      {showHalftone && <span className="gca-halftone" aria-hidden="true" />}
      {src && (
        <img data-testid="cover-photo" className="gca-photo" src={src} alt={title} loading="lazy" onError={onError} />
      )}
    </div>
  );
}
