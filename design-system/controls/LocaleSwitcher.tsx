/*
 * Draws a button showing the current language and, while open, a list of the languages offered.
 * The choice is the caller's and comes in as `current`; only the open state is kept here. A pick
 * travels from the list through `onPick` to `onChange`, after which the list closes. With no
 * options, just the empty wrapper is left.
 */
import { useId, useState } from "react";
import { Icon } from "../foundations/Icon.tsx";
import { flagAttr, mergeClassNames } from "../foundations/markup.ts";
import { useTriggerFocus, walkWithArrows } from "../interaction/arrowKeys.ts";
import { useOutsideDismiss } from "../interaction/useOutsideDismiss.ts";

interface LocaleOption<Id extends string> {
  /**
   * Must be a language tag as well as unique: it is also written to `lang`, so that a name can be
   * spoken in its own language.
   */
  id: Id;
  label: string;
}

export interface LocaleSwitcherProps<Id extends string> {
  current: Id;
  options: readonly LocaleOption<Id>[];
  onChange: (id: Id) => void;
  className?: string;
}

export function LocaleSwitcher<Id extends string>({ current, options, onChange, className }: LocaleSwitcherProps<Id>) {
  const [open, setOpen] = useState(false);
  const root = useOutsideDismiss(() => setOpen(false), { open });
  const trigger = useTriggerFocus(open);
  // Names the list after the trigger. `useId` keeps the id distinct when several switchers are on
  // one page.
  const triggerId = useId();
  // An unknown `current` falls back to the first option. With en and fr offered and de current,
  // the button shows the label of en, yet no row is marked, as the rows compare with `current`
  // itself.
  const shown = options.find(({ id }) => id === current) ?? options[0];
  return (
    <div className="u-contents" data-testid="locale-switcher">
      {shown && (
        // biome-ignore lint/a11y/noStaticElementInteractions: the keys belong to the button and the list inside
        <div ref={root} className="locale-switcher" onKeyDown={open ? walkWithArrows : undefined}>
          <button
            ref={trigger}
            id={triggerId}
            type="button"
            data-testid="locale-switcher-trigger"
            className={mergeClassNames("locale-switcher-trigger corvane-ia", className)}
            aria-haspopup="listbox"
            aria-expanded={open}
            onClick={() => setOpen(!open)}
          >
            <span className="locale-switcher-current" lang={shown.id}>
              {shown.label}
            </span>
            <Icon name="chevron-down" size={12} />
          </button>
          {open && (
            <LocaleSwitcherList
              labelledBy={triggerId}
              current={current}
              options={options}
              onPick={(id) => {
                // Also called for the language already in use.
                onChange(id);
                setOpen(false);
              }}
            />
          )}
        </div>
      )}
    </div>
  );
}

interface LocaleSwitcherListProps<Id extends string> {
  labelledBy: string;
  current: Id;
  options: readonly LocaleOption<Id>[];
  onPick: (id: Id) => void;
}

function LocaleSwitcherList<Id extends string>({ labelledBy, current, options, onPick }: LocaleSwitcherListProps<Id>) {
  return (
    <div className="locale-switcher-drop" role="listbox" aria-labelledby={labelledBy} tabIndex={-1}>
      {options.map(({ id, label }) => (
        <button
          key={id}
          type="button"
          role="option"
          data-testid={`locale-option-${id}`}
          className="locale-switcher-row corvane-ia"
          data-active={id === current ? "true" : "false"}
          data-on={flagAttr(id === current)}
          aria-selected={id === current}
          onClick={() => onPick(id)}
        >
          <span className="locale-switcher-name" lang={id}>
            {label}
          </span>
        </button>
      ))}
    </div>
  );
}
