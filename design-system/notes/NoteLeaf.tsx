/*
 * Draws notes as one loose sheet: an optional head, then a row for each entry in the order given.
 * The notebook uses it for its single page when `sheet` is set, and it can also stand alone.
 */
import { flagAttr } from "../foundations/markup.ts";
import { normalizePaper } from "../foundations/PaperContext.ts";

interface NoteLeafHeadProps {
  kicker?: string;
  folio?: string;
}

export interface NoteLeafProps extends NoteLeafHeadProps {
  /** The notes on the sheet. Each is numbered by its place, unless it has a number of its own. */
  entries: readonly { num?: string; title: string; body: string; cite: string }[];
  paper?: string;
  testId?: string;
}

/** The number of a note as it is printed: "01", "02", … */
export function noteNumber(index: number): string {
  // The index counts from 0, so 0 gives "01" and 9 gives "10". Padding never cuts, so 99 gives
  // "100".
  return String(index + 1).padStart(2, "0");
}

/** A sheet out of a notebook. */
export function NoteLeaf({ kicker, folio, entries, paper, testId }: NoteLeafProps) {
  return (
    <div data-testid="note-leaf" data-instance={testId} className="note-leaf" data-paper={normalizePaper(paper)}>
      <span className="note-leaf-stitch" aria-hidden="true" />
      <NoteLeafHead kicker={kicker} folio={folio} />
      {entries.map((entry, index) => {
        // Only a missing number is replaced; an empty one is kept. The result is also the row's
        // key, so own numbers and places must not meet: "02" on the first entry clashes with an
        // unnumbered second one.
        const num = entry.num ?? noteNumber(index);
        return (
          <div key={num} className="note-leaf-row" data-first={flagAttr(index === 0)}>
            <span className="note-leaf-num">{num}</span>
            <span className="note-leaf-stack">
              <span className="note-leaf-title">{entry.title}</span>
              <span className="note-leaf-body">{entry.body}</span>
              <span className="note-leaf-cite">{entry.cite}</span>
            </span>
          </div>
        );
      })}
      <span className="note-leaf-dog-ear" aria-hidden="true" />
    </div>
  );
}

function NoteLeafHead({ kicker, folio }: NoteLeafHeadProps) {
  // Empty strings count as missing, so no empty head is left on the sheet.
  if (!kicker && !folio) return null;
  return (
    <div className="note-leaf-head">
      {kicker && <span className="note-leaf-kicker">{kicker}</span>}
      {folio && <span className="note-leaf-folio">{folio}</span>}
    </div>
  );
}
