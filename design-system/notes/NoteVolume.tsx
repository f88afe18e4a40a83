import { cssVars, flagAttr } from "../foundations/markup.ts";
import { isCjkName, noteVolumeTitleSize } from "./noteVolumeTitleSize.ts";

interface NoteVolumeSpecsProps {
  books?: readonly { title: string; language?: string }[];
  /** The lines of the table on the cover, each with a head and a value. */
  rows?: readonly { k: string; v: string }[];
  side?: string;
}

export interface NoteVolumeProps extends NoteVolumeSpecsProps {
  name: string;
  /** The language of the name. */
  language?: string;
  num: string;
  subtitle: string;
  /** Shown in the place of the list of books and the table. */
  spec?: string;
  scale?: number;
  /** Whether the notebook is raised, with its cover a little open. */
  hot?: boolean;
  /** How far the cover is open, in degrees. */
  openAngle?: number;
  testId?: string;
  onOpen?: () => void;
  onEnter?: () => void;
  onLeave?: () => void;
}

/** A notebook, closed. */
export function NoteVolume({
  name,
  language,
  num,
  subtitle,
  spec,
  books,
  rows,
  side,
  scale = 1,
  hot,
  openAngle,
  testId,
  onOpen,
  onEnter,
  onLeave,
}: NoteVolumeProps) {
  return (
    <button
      type="button"
      data-testid="note-volume"
      data-instance={testId}
      className="note-volume corvane-ia"
      data-hot={flagAttr(hot)}
      data-compact={flagAttr(scale < 1)}
      data-cjk={flagAttr(isCjkName(name))}
      // The notebook has paper of its own, whatever it lies on.
      data-island=""
      style={cssVars({
        "--sz": scale,
        "--vol-big": `${noteVolumeTitleSize(name, scale)}px`,
        "--vol-open": openAngle === undefined ? undefined : `${openAngle}deg`,
      })}
      onClick={onOpen}
      onMouseEnter={onEnter}
      onMouseLeave={onLeave}
    >
      <span className="note-volume-page" />
      <span className="note-volume-edge" />
      <span className="note-volume-cover">
        <span className="note-volume-big-wrap">
          <span className="note-volume-big" lang={language}>
            {name}
          </span>
        </span>
        <span className="note-volume-facts">
          <span className="note-volume-num">{num}</span>
          <span className="note-volume-hr" />
          <span className="note-volume-title">{subtitle}</span>
          {spec ? (
            <span className="note-volume-spec">{spec}</span>
          ) : (
            <NoteVolumeSpecs books={books} rows={rows} side={side} />
          )}
        </span>
        <Staples className="note-volume-staples" />
      </span>
      <span className="note-volume-shade" />
    </button>
  );
}

export function NoteVolumeSpecs({ books = [], rows = [], side }: NoteVolumeSpecsProps) {
  return (
    <>
      <span className="note-volume-books">
        {books.map(({ title, language }, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two books may have the same title
          <span key={at} className="note-volume-book" lang={language || undefined}>
            {title}
          </span>
        ))}
      </span>
      <span className="note-volume-hr" />
      <span className="note-volume-table">
        {rows.map(({ k, v }) => (
          <span key={k} className="note-volume-tr">
            <span className="note-volume-th">{k}</span>
            <span className="note-volume-td">{v}</span>
          </span>
        ))}
      </span>
      <span className="note-volume-side">{side}</span>
    </>
  );
}

export function Staples({ className }: { className: string }) {
  return (
    <span className={className} aria-hidden="true">
      <span />
      <span />
      <span />
    </span>
  );
}
