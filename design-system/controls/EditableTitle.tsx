import { type KeyboardEvent, type Ref, useImperativeHandle, useRef, useState } from "react";
import { changedText } from "#core/base/language/changedText.ts";
import { mergeClassNames } from "../foundations/markup.ts";
import { swallow } from "../interaction/swallow.ts";
import { useReturnedFocus } from "../interaction/useReturnedFocus.ts";

export interface EditableTitleHandle {
  enterEdit: () => void;
}

export interface EditableTitleProps {
  title: string;
  language?: string;
  /** Left out, the title is plain text. */
  onCommit?: (title: string) => void;
  /** Says what a press on the title does. */
  editLabel?: string;
  className?: string;
  testId?: string;
  wrap?: "stack" | "row";
  ref?: Ref<EditableTitleHandle>;
}

export function EditableTitle({
  title,
  language,
  onCommit,
  editLabel,
  className,
  testId,
  wrap,
  ref,
}: EditableTitleProps) {
  const [editing, setEditing] = useState(false);
  const [draft, setDraft] = useState(title);
  const display = useReturnedFocus<HTMLSpanElement>();
  const enterEdit = () => {
    setDraft(title);
    setEditing(true);
  };
  useImperativeHandle(ref, () => ({ enterEdit }));

  const finish = (commit: boolean, byKey: boolean) => {
    if (byKey) display.returnFocus();
    const changed = changedText(draft, title);
    setEditing(false);
    if (commit && changed !== null) onCommit?.(changed);
  };

  if (!onCommit) {
    return (
      <div className="editable-title" data-wrap={wrap}>
        <span data-testid={testId} className={mergeClassNames("editable-title-display", className)} lang={language}>
          {title}
        </span>
      </div>
    );
  }
  return (
    <div className="u-contents" data-testid="editable-title">
      <div className="editable-title" data-wrap={wrap}>
        {editing ? (
          <EditableTitleInput
            value={draft}
            onChange={setDraft}
            onFinish={finish}
            className={className}
            testId={testId}
            label={title}
          />
        ) : (
          // biome-ignore lint/a11y/useSemanticElements: the title of a card wraps and is cut like text, which a button's isn't
          <span
            ref={display.ref}
            data-testid={testId}
            className={mergeClassNames("editable-title-display corvane-ia", className)}
            role="button"
            tabIndex={0}
            title={title}
            lang={language}
            aria-description={editLabel}
            onClick={(event) => {
              swallow(event);
              enterEdit();
            }}
            onKeyDown={(event) => {
              if (event.key !== "Enter" && event.key !== " ") return;
              event.preventDefault();
              enterEdit();
            }}
          >
            {title}
          </span>
        )}
      </div>
    </div>
  );
}

export interface EditableTitleInputProps {
  value: string;
  onChange: (value: string) => void;
  /** Called once per edit, with false when the edit was given up. */
  onFinish: (commit: boolean, byKey: boolean) => void;
  className?: string;
  testId?: string;
  label?: string;
}

export function EditableTitleInput({ value, onChange, onFinish, className, testId, label }: EditableTitleInputProps) {
  // The input loses the focus when it goes away, which must not commit a second time.
  const finished = useRef(false);
  const finish = (commit: boolean, byKey: boolean) => {
    if (finished.current) return;
    finished.current = true;
    onFinish(commit, byKey);
  };
  const handleKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing || (event.key !== "Enter" && event.key !== "Escape")) return;
    // The key is used up: the dialog around the title stays open.
    event.preventDefault();
    finish(event.key === "Enter", true);
  };
  return (
    <input
      // biome-ignore lint/a11y/noAutofocus: the input takes the place of the title that was just pressed
      autoFocus
      type="text"
      data-testid={testId}
      className={mergeClassNames("editable-title-input", className)}
      aria-label={label}
      value={value}
      onChange={(event) => onChange(event.target.value)}
      onKeyDown={handleKeyDown}
      onBlur={() => finish(true, false)}
      onClick={swallow}
    />
  );
}
