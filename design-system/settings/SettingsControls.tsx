/*
 * Renders a labelled dropdown built from a trigger button and a list of option buttons. The owner
 * holds the chosen id and passes it in as `value`; only whether the list is open is kept here. A
 * pick hands the id to `onChange` and closes the list, and the new name shows once the owner
 * passes the new `value` back. A hint and a save button can follow under the list.
 */
import { useId, useState } from "react";
import { Button } from "../foundations/Button.tsx";
import { Icon } from "../foundations/Icon.tsx";
import { flagAttr } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";
import { useTriggerFocus, walkWithArrows } from "../interaction/arrowKeys.ts";
import { useOutsideDismiss } from "../interaction/useOutsideDismiss.ts";

export interface SettingsControlsProps<Id extends string> {
  label: string;
  value: Id;
  /**
   * Runs on every pick, also when the row picked is the one already current.
   */
  onChange: (id: Id) => void;
  /**
   * Ids must be unique, since they serve as React keys and in the test ids of the rows.
   */
  options: readonly { id: Id; name: string }[];
  testId?: string;
  hint?: string;
  variant?: "filled" | "outline";
  /**
   * The save button exists only while this text is there; `onSave` without it has nothing to call
   * it.
   */
  saveLabel?: string;
  onSave?: () => void;
}

/** A labelled select. */
export function SettingsControls<Id extends string>({
  label,
  value,
  onChange,
  options,
  testId,
  hint,
  variant = "filled",
  saveLabel,
  onSave,
}: SettingsControlsProps<Id>) {
  const [open, setOpen] = useState(false);
  // The ignore selector matches the attribute that the open list below carries, so the two must be
  // changed together.
  const anchor = useOutsideDismiss(() => setOpen(false), { open, ignore: "[data-drop-layer]" });
  const trigger = useTriggerFocus(open);
  // The trigger is named by label and value together, such as "Language Deutsch", while the list
  // takes the label alone.
  const labelId = useId();
  const valueId = useId();
  // A `value` that matches no option falls back to the first one, which is then shown and ticked
  // without `onChange` having run. With no options at all this is undefined, hence the optional
  // chaining further down.
  const current = options.find((option) => option.id === value) ?? options[0];

  return (
    <div
      data-testid="settings-controls"
      data-instance={testId && `${testId}-field`}
      className="settings-select"
      data-paper={usePaper()}
      data-variant={variant}
    >
      <span id={labelId} className="settings-select-label">
        {label}
      </span>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys belong to the button and the list inside */}
      <div ref={anchor} className="settings-select-anchor" onKeyDown={open ? walkWithArrows : undefined}>
        <button
          ref={trigger}
          type="button"
          data-testid={testId}
          className="settings-select-trigger corvane-ia"
          aria-haspopup="listbox"
          aria-expanded={open}
          aria-labelledby={`${labelId} ${valueId}`}
          onClick={() => setOpen(!open)}
        >
          <span id={valueId} className="settings-select-value">
            {current?.name}
          </span>
          <Icon name="chevron-down" size={14} />
        </button>
        {open && (
          <div
            className="settings-select-list"
            data-drop-layer=""
            role="listbox"
            aria-labelledby={labelId}
            tabIndex={-1}
          >
            {options.map(({ id, name }) => (
              <button
                key={id}
                type="button"
                role="option"
                data-testid={testId && `${testId}-option-${id}`}
                className="settings-select-row corvane-ia"
                data-active={flagAttr(id === current?.id)}
                aria-selected={id === current?.id}
                onClick={() => {
                  onChange(id);
                  // Open state is local, so a new `value` from the owner would not close the list
                  // by itself.
                  setOpen(false);
                }}
              >
                <span className="settings-select-name">{name}</span>
                {id === current?.id && <Icon name="check" size={14} />}
              </button>
            ))}
          </div>
        )}
      </div>
      {hint && <p className="u-hint">{hint}</p>}
      {saveLabel && (
        <Button variant="outline" size="sm" onClick={onSave}>
          {saveLabel}
        </Button>
      )}
    </div>
  );
}
