/*
 * Draws an open notebook as a head, a board with one or two pages, and a bar at the foot. The
 * outer component keeps no state of its own: it hands its whole props object to each part, and
 * what the reader does goes back to the caller through the callbacks. On a single page `view`
 * chooses between the index and the notes, while `spread` shows both at once. The bar depends on
 * `nav`, `view`, `spread` and `pagerOn` together, so a change to one of them has to be checked
 * against the others.
 */
import { Icon } from "../foundations/Icon.tsx";
import { flagAttr } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";
import { LongList } from "../interaction/LongList.tsx";
import { NoteLeaf } from "./NoteLeaf.tsx";
import { Staples } from "./NoteVolume.tsx";

/** The height of a line of the index in px, as in the style sheet. */
const ROW_HEIGHT = 26;

export interface NoteBookProps {
  title: string;
  meta: string;
  backLabel: string;
  indexLabel: string;
  /**
   * Printed between the pager's chevrons, and also in the head of the torn-out sheet.
   */
  folio: string;
  /**
   * Serves twice in the swipe bar: as the visible hint and as the accessible name of its chevron.
   */
  flipHint: string;
  prevLabel: string;
  nextLabel: string;
  /**
   * The caller owns this value. `onToIndex` and `onToLeaf` only ask for a change, and the page
   * stays as it is until a new `view` is passed.
   */
  view: "index" | "leaf";
  /** Shows the notes as a torn-out sheet. */
  sheet?: boolean;
  /** Two pages side by side: the index on the left, the notes on the right. */
  spread?: boolean;
  size?: string;
  nav: "swipe" | "buttons";
  /** Horizontal lines, dots or squares. */
  ruling: "横线" | "波点" | "方格";
  loading?: boolean;
  /**
   * Without it `canPrev` and `canNext` have no effect, since the pager is not drawn.
   */
  pagerOn?: boolean;
  canPrev?: boolean;
  canNext?: boolean;
  /**
   * `num` is the React key of a row, so it has to be unique within the list.
   */
  index: readonly {
    num: string;
    title: string;
    language?: string;
    page: string;
    current?: boolean;
    onGo: () => void;
  }[];
  /**
   * `num` has to be unique here too: it is the key of an entry, and the sheet prints it in place
   * of a number by position.
   */
  notes: readonly {
    num: string;
    quote: string;
    language?: string;
    body: string;
    cite: string;
    date: string;
    selected?: boolean;
  }[];
  onBack: () => void;
  onToIndex: () => void;
  onToLeaf: () => void;
  onPrev: () => void;
  onNext: () => void;
}

/** A notebook, open. */
export function NoteBook(book: NoteBookProps) {
  return (
    <div
      data-testid="note-book"
      className="note-book"
      data-spread={flagAttr(book.spread)}
      data-size={book.size}
      data-paper={usePaper()}
    >
      <NoteBookHead {...book} />
      <NoteBookBoard {...book} />
      <NoteBookBar {...book} />
    </div>
  );
}

function NoteBookHead({ title, meta, backLabel, onBack }: NoteBookProps) {
  return (
    <div className="note-book-head">
      <button
        type="button"
        data-testid="note-book-back"
        className="note-book-pill note-book-back corvane-ia"
        onClick={onBack}
      >
        <Icon name="chevron-left" size={14} />
        {backLabel}
      </button>
      <span className="note-book-heading">
        <span className="note-book-title">{title}</span>
        <span className="note-book-meta">{meta}</span>
      </span>
    </div>
  );
}

function NoteBookBoard(book: NoteBookProps) {
  // The left page exists only in a spread and holds the index. What the other page shows is left
  // to `NoteBookView`. Loading only sets an attribute on the pages; their content is still
  // rendered.
  const { spread, ruling, loading } = book;
  return (
    <div className="note-book-board">
      {spread && (
        <div className="note-book-page" data-side="left" data-ruling={ruling} data-loading={flagAttr(loading)}>
          <NoteBookIndex {...book} />
        </div>
      )}
      <Staples className="note-book-edges" />
      <div className="note-book-page" data-ruling={ruling} data-loading={flagAttr(loading)}>
        <NoteBookView {...book} />
      </div>
    </div>
  );
}

function NoteBookView(book: NoteBookProps) {
  const { view, spread, sheet, title, folio, notes } = book;
  // This test has to come first: the index already fills the left page, so the right one shows the
  // notes whatever `view` and `sheet` say.
  if (spread) return <NoteBookEntries notes={notes} />;
  // A sheet replaces the notes only, so the index looks the same with or without `sheet`.
  if (view !== "leaf") return <NoteBookIndex {...book} />;
  if (!sheet) return <NoteBookEntries notes={notes} />;
  // The leaf wants a `title` where a note has a `quote`. The copied `num` keeps the note's own
  // number; the date, the language and the selected mark are not drawn on a leaf.
  return <NoteLeaf kicker={title} folio={folio} entries={notes.map((note) => ({ ...note, title: note.quote }))} />;
}

function NoteBookIndex({ indexLabel, index }: NoteBookProps) {
  // Each row is told to be `ROW_HEIGHT` high, so a change of the row's height in the style sheet
  // has to be made in both places. `aria-current` gets undefined instead of false, which leaves
  // the attribute out of the other rows.
  return (
    <>
      <span className="note-book-label">{indexLabel}</span>
      <LongList
        items={index}
        itemHeight={ROW_HEIGHT}
        renderItem={({ num, title, language, page, current, onGo }) => (
          <li key={num}>
            <button
              type="button"
              data-testid="note-book-row"
              className="note-book-row corvane-ia"
              data-current={flagAttr(current)}
              aria-current={current || undefined}
              onClick={onGo}
            >
              <span className="note-book-idx-num">{num}</span>
              <span className="note-book-idx-title" lang={language}>
                {title}
              </span>
              <span className="note-book-idx-dots" aria-hidden="true" />
              <span className="note-book-idx-page">{page}</span>
            </button>
          </li>
        )}
      />
    </>
  );
}

function NoteBookEntries({ notes }: Pick<NoteBookProps, "notes">) {
  // `data-later` is set on every entry but the first: of three notes, the second and the third
  // have it. An empty list draws nothing.
  return notes.map(({ num, quote, language, body, cite, date, selected }, at) => (
    <div key={num} className="note-book-entry" data-later={flagAttr(at > 0)} data-selected={flagAttr(selected)}>
      <span className="note-book-entry-num">{num}</span>
      <span className="note-book-quote" lang={language}>
        {quote}
      </span>
      <span className="note-book-body">{body}</span>
      <span className="note-book-foot">
        <span className="note-book-cite">{cite}</span>
        <span className="note-book-date">{date}</span>
      </span>
    </div>
  ));
}

function NoteBookBar(book: NoteBookProps) {
  const { view, spread, nav, pagerOn, flipHint, indexLabel, onToIndex, onToLeaf } = book;
  // Only the index gets the swipe bar; on the leaf, `nav` "swipe" falls through to the same bar as
  // "buttons". The chevron is there so that the notes can be reached without a swipe.
  if (nav === "swipe" && view !== "leaf") {
    return (
      <div className="note-book-bar">
        <span className="note-book-flip-hint">{flipHint}</span>
        <NoteBookChevron dir="right" label={flipHint} on onClick={onToLeaf} />
      </div>
    );
  }
  // A spread has no index button, so without the pager the bar would be empty.
  if (spread && !pagerOn) return null;
  // The spacer at the end comes and goes with the index button at the start, so the pager has a
  // neighbour on both sides or on neither.
  return (
    <div className="note-book-bar">
      {!spread && (
        <button
          type="button"
          data-testid="note-book-index-btn"
          className="note-book-pill note-book-index-btn corvane-ia"
          onClick={onToIndex}
        >
          {indexLabel}
        </button>
      )}
      <span className="note-book-grow" />
      {pagerOn && <NoteBookPager {...book} />}
      <span className="note-book-grow" />
      {!spread && <span className="note-book-toc-spacer" />}
    </div>
  );
}

function NoteBookPager({ folio, prevLabel, nextLabel, canPrev, canNext, onPrev, onNext }: NoteBookProps) {
  return (
    <span data-testid="note-book-pager" className="note-book-pager">
      <NoteBookChevron dir="left" label={prevLabel} on={canPrev} onClick={onPrev} />
      <span className="note-book-folio">{folio}</span>
      <NoteBookChevron dir="right" label={nextLabel} on={canNext} onClick={onNext} />
    </span>
  );
}

/**
 * Leaving `on` out means off: the chevron is then disabled and can't be clicked.
 */
interface NoteBookChevronProps {
  dir: "left" | "right";
  label: string;
  on?: boolean;
  onClick: () => void;
}

function NoteBookChevron({ dir, label, on, onClick }: NoteBookChevronProps) {
  // The button holds nothing but an icon, so `aria-label` is its only name. `dir` is also part of
  // the icon's name, so a new direction needs an icon to match.
  return (
    <button
      type="button"
      className="note-book-chev corvane-ia"
      data-dir={dir}
      data-on={flagAttr(on)}
      disabled={!on}
      aria-label={label}
      onClick={onClick}
    >
      <Icon name={`chevron-${dir}`} size={16} />
    </button>
  );
}
