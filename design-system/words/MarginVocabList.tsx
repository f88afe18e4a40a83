import { flagAttr, mergeClassNames } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";

export interface MarginRow {
  n: string;
  word: string;
  gloss: string;
  /** Hidden for the reader to recall: the word keeps its place, its letters don't show. */
  covered?: boolean;
}

export interface MarginVocabListProps {
  label: string;
  rows?: readonly MarginRow[];
  /** The language of the words. */
  language?: string;
  className?: string;
}

/** The marked words of the page, beside it. */
export function MarginVocabList({ label, rows = [], language, className }: MarginVocabListProps) {
  return (
    <div data-testid="margin-vocab-list" className={mergeClassNames("margin-vocab", className)} data-paper={usePaper()}>
      <div className="margin-vocab-label">{label}</div>
      {rows.map((row, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the rows keep the order of the page
        <MarginVocabRow key={`${row.n}-${place}`} row={row} language={language} />
      ))}
    </div>
  );
}

export function MarginVocabRow({ row, language }: { row: MarginRow; language?: string }) {
  return (
    <div className="margin-vocab-row">
      <span className="margin-vocab-n">{row.n}</span>
      <span
        data-testid="margin-vocab-word"
        className="margin-vocab-word"
        lang={language}
        data-covered={flagAttr(row.covered)}
        aria-hidden={row.covered || undefined}
      >
        {row.word}
      </span>
      <span className="margin-vocab-gloss">{row.gloss}</span>
    </div>
  );
}
