/*
 * Draws an initial as mere decoration, hidden from screen readers; a variant other than "reader"
 * is dropped and leaves no attribute.
 */
import { usePaper } from "./PaperContext.ts";

export interface AvatarInitialProps {
  initial: string;
  variant?: string;
}

export function AvatarInitial({ initial, variant }: AvatarInitialProps) {
  return (
    <div
      data-testid="avatar-initial"
      className="avatar-initial-wrap"
      data-variant={variant === "reader" ? "reader" : undefined}
      data-paper={usePaper()}
      aria-hidden="true"
    >
      <span className="avatar-initial">{initial}</span>
    </div>
  );
}
