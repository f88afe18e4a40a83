import { flagAttr } from "../foundations/markup.ts";

export interface RecallDiffProps {
  label: string;
  chars: readonly { ch: string; op: "same" | "sub" | "extra" | "miss" }[];
  /** How far the answer is off, in words. */
  distance: string;
  exact: boolean;
}

/** What was written for a word, letter by letter. */
export function RecallDiff({ label, chars, distance, exact }: RecallDiffProps) {
  return (
    <div data-testid="recall-diff" className="recall-diff" data-exact={flagAttr(exact)}>
      <span className="recall-diff-label">{label}</span>
      <span>
        {chars.map(({ ch, op }, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the letters of a word have no other name
          <span key={at} className="recall-diff-ch" data-op={op}>
            {ch}
          </span>
        ))}
      </span>
      <span className="recall-diff-distance">{distance}</span>
    </div>
  );
}
