import { type KeyboardEvent, type MouseEvent, type Ref, useEffect, useRef } from "react";
import { useDesktopT, useT } from "#core/base/locale/translate.ts";
import type { Note, NoteColor } from "#core/data/backend/records/notes.ts";
import { noteColorVar, PRESET_COLORS } from "#core/reader/notes/noteColors.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { pageByRawOffset } from "#core/text/pages/pages.ts";
import { ColorDots } from "#design/controls/ColorDots.tsx";
import { CountedTextarea } from "#design/controls/CountedTextarea.tsx";
import { Button } from "#design/foundations/Button.tsx";
import { cssVars, flagAttr } from "#design/foundations/markup.ts";
import { usePaper } from "#design/foundations/PaperContext.ts";
import { useCompact } from "#design/foundations/sizeClass.ts";
import { ResizeGrip } from "#design/interaction/ResizeGrip.tsx";
import "./notes.css";
import { noteTime } from "./noteTime.ts";
import type { NoteDraft } from "./useNoteDraft.ts";

const NOTE_MAX_CHARS = 500;

interface NoteInputCardProps {
  draft: NoteDraft;
  /** The passage that the note is about. */
  highlightedText?: string;
  existingNote?: Note;
  /** Where the passage of a new note begins. */
  rawStart?: number;
  onSave: () => void;
  /** Gives up what was written. */
  onCancel: () => void;
  /** Closes the editor without a decision. */
  onEscape: () => void;
  /** How many lines the text box has, as long as the card has its natural height. */
  lines?: number;
  tourKey?: string;
  /** Given for a card that can be moved and resized. */
  floating?: {
    ref: Ref<HTMLDivElement>;
    onDragStart: (press: MouseEvent) => void;
    onResizeStart: (press: MouseEvent) => void;
  };
}

/** The card in which a note is written. */
export function NoteInputCard({
  draft,
  highlightedText,
  existingNote,
  rawStart,
  onSave,
  onCancel,
  onEscape,
  lines,
  tourKey,
  floating,
}: NoteInputCardProps) {
  const t = useT();
  const desktopT = useDesktopT();
  const compact = useCompact();
  const isSaving = useReaderStore((state) => state.noteSaving);
  const titleField = useRef<HTMLInputElement>(null);
  const textBox = useRef<HTMLTextAreaElement>(null);
  useEffect(() => (titleField.current ?? textBox.current)?.focus({ preventScroll: true }), []);
  useEffect(() => {
    // When zooming in takes the title's field away, the cursor goes on in the text.
    if (compact && document.activeElement === document.body) textBox.current?.focus({ preventScroll: true });
  }, [compact]);
  const { values, change, canSave } = draft;
  const handleKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return;
    const isSave = event.key === "Enter" && (event.metaKey || event.ctrlKey);
    if (!isSave && event.key !== "Escape") return;
    event.preventDefault();
    if (!isSave) onEscape();
    else if (canSave) onSave();
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a column
    <div
      ref={floating?.ref}
      data-testid="note-input"
      className="note-input"
      data-note-color={values.color}
      data-paper={usePaper()}
      data-tour-target={tourKey}
      data-draggable={flagAttr(floating)}
      data-compact={flagAttr(compact)}
      role="group"
      aria-label={t(existingNote ? "notes.openNote" : "selection.note")}
      style={cssVars({ "--note-color": noteColorVar(values.color) })}
      onKeyDown={handleKeyDown}
    >
      <RunningHead rawStart={existingNote?.startOffset ?? rawStart} onDragStart={floating?.onDragStart} />
      <div data-testid="note-input-body" className="note-input-body">
        {highlightedText && <Epigraph text={highlightedText} />}
        {!compact && (
          <TitleField
            ref={titleField}
            title={values.title}
            onChange={(title) => change({ title })}
            onEnter={() => textBox.current?.focus()}
          />
        )}
        <CountedTextarea
          ref={textBox}
          testId="note-input-textarea"
          countTestId="note-char-count"
          placeholder={t("notes.placeholder")}
          maxLength={NOTE_MAX_CHARS}
          lines={lines}
          value={values.note}
          onChange={(note) => change({ note })}
        />
      </div>
      <div data-testid="note-input-footer" className="note-input-footer">
        {!compact && (
          <ColorDots
            options={PRESET_COLORS.map((preset) => ({ ...preset, label: desktopT(`notes.color.${preset.key}`) }))}
            selectedKey={values.color}
            testIdPrefix="color"
            onSelect={(color) => change({ color: color as NoteColor })}
          />
        )}
        <span className="note-input-time">{existingNote && noteTime(existingNote.createdAt)}</span>
        <span className="note-input-buttons">
          <Button variant="text" data-testid="note-cancel-btn" onClick={onCancel}>
            {t("common.cancel")}
          </Button>
          <Button
            variant="primary"
            size="sm"
            data-testid="note-save-btn"
            disabled={!canSave}
            busy={isSaving}
            onClick={onSave}
          >
            {t("notes.saveNote")}
          </Button>
        </span>
      </div>
      {floating && <ResizeGrip onResizeStart={floating.onResizeStart} />}
    </div>
  );
}

interface RunningHeadProps {
  /** Where the note's passage begins, on whatever page. */
  rawStart?: number;
  onDragStart?: (press: MouseEvent) => void;
}

function RunningHead({ rawStart, onDragStart }: RunningHeadProps) {
  const book = useReaderStore((state) => state.book);
  const page = useReaderStore(({ pageIndex, currentPage }) =>
    pageIndex && rawStart !== undefined ? pageByRawOffset(pageIndex, rawStart) : currentPage?.pageNumber,
  );
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: moving a card is a matter of the mouse
    <div data-testid="note-running-head" className="note-running-head" onMouseDown={onDragStart}>
      <span className="note-running-title" lang={book?.language}>
        {book?.title}
      </span>
      {page && <span data-testid="note-page-label">p. {page}</span>}
    </div>
  );
}

function Epigraph({ text }: { text: string }) {
  const language = useReaderStore((state) => state.book?.language);
  return (
    <blockquote data-instance="note-epigraph" className="note-epigraph" lang={language}>
      <QuoteMark side="open" />
      {text}
      <QuoteMark side="close" />
    </blockquote>
  );
}

function QuoteMark({ side }: { side: "open" | "close" }) {
  return (
    <span data-testid="quote-marks" data-instance={`note-quote-marks-${side}`} aria-hidden="true">
      {side === "open" ? "“" : "”"}
    </span>
  );
}

interface TitleFieldProps {
  ref: Ref<HTMLInputElement>;
  title: string;
  onChange: (title: string) => void;
  onEnter: () => void;
}

function TitleField({ ref, title, onChange, onEnter }: TitleFieldProps) {
  const t = useT();
  return (
    <input
      ref={ref}
      data-testid="note-title-input"
      className="note-title-input"
      placeholder={t("notes.titlePlaceholder")}
      aria-label={t("notes.titlePlaceholder")}
      value={title}
      onChange={(event) => onChange(event.target.value)}
      onKeyDown={(event) => {
        if (event.key !== "Enter" || event.metaKey || event.ctrlKey || event.nativeEvent.isComposing) return;
        event.preventDefault();
        onEnter();
      }}
    />
  );
}
