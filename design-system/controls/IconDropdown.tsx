/*
 * Draws a button that opens a list of options, and a variant of that button for callers with a
 * panel of their own. A press on the trigger toggles the list; a pick reports the value through
 * `onChange` and then closes it. The chosen value belongs to the caller, while the open state is
 * kept here unless the caller passes it in. Both variants share one trigger, which tells them
 * apart by whether `expanded` is given.
 */
import { type ReactNode, type Ref, useState } from "react";
import { iconCssUrl } from "../foundations/icons.ts";
import { cssVars, flagAttr } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";
import { Skeleton } from "../foundations/Skeleton.tsx";
import { useTriggerFocus, walkWithArrows } from "../interaction/arrowKeys.ts";
import { useOutsideDismiss } from "../interaction/useOutsideDismiss.ts";

export interface DropdownOption<Value extends string> {
  value: Value;
  label: string;
  /**
   * The number 0 and an empty string draw no count.
   */
  count?: number | string;
}

export interface IconDropdownProps<Value extends string> {
  testId: string;
  icon?: string;
  label: string;
  /** The choices, of which the first one is no filter. */
  options: readonly DropdownOption<Value>[];
  /**
   * A value that is not among the options is shown as it stands.
   */
  value: Value;
  onChange: (value: Value) => void;
  /** Given by callers that keep the open state themselves, together with `onToggle`. */
  open?: boolean;
  /**
   * Must flip `open`, since it is called both to open and to close.
   */
  onToggle?: () => void;
  /**
   * Shows the icon alone; the chosen label is then neither seen nor part of the button's name.
   */
  compact?: boolean;
  /**
   * Placeholders stand in for the list while this is true; the trigger keeps working.
   */
  loading?: boolean;
}

export function IconDropdown<Value extends string>({
  testId,
  icon,
  label,
  options,
  value,
  onChange,
  open: controlledOpen,
  onToggle,
  compact,
  loading,
}: IconDropdownProps<Value>) {
  const [ownOpen, setOwnOpen] = useState(false);
  // The caller's `open` wins even when it is false; only a missing one falls back to the own
  // state.
  const open = controlledOpen ?? ownOpen;
  const toggle = onToggle ?? (() => setOwnOpen(!ownOpen));
  // The toggle has no direction, so calling it on a closed list would open it. The check turns it
  // into a pure close for picks and outside dismissals.
  const closeIfOpen = () => {
    if (open) toggle();
  };
  const root = useOutsideDismiss(closeIfOpen, { open });
  const trigger = useTriggerFocus(open);
  // The trigger is marked active once the value differs from the first option: with all, new and
  // old as options, all leaves it unmarked and new marks it. Arrow keys are handled only while the
  // list is open.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys belong to the button and the list inside
    <div
      ref={root}
      data-testid="icon-dropdown"
      className="icon-dropdown"
      data-paper={usePaper()}
      data-open={flagAttr(open)}
      data-compact={flagAttr(compact === true)}
      onKeyDown={open ? walkWithArrows : undefined}
    >
      <IconDropdownTrigger
        ref={trigger}
        testId={testId}
        icon={icon}
        label={label}
        value={compact === true ? null : (options.find((option) => option.value === value)?.label ?? value)}
        active={options[0]?.value !== value}
        expanded={open}
        onToggle={toggle}
      />
      {open && loading === true && (
        <div className="icon-dropdown-menu">
          {["title", "line", "title", "line"].map((size, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: placeholders are nothing but their place
            <Skeleton key={index} size={size as "title" | "line"} />
          ))}
        </div>
      )}
      {open && loading !== true && (
        <div
          data-testid={`${testId}-menu`}
          className="icon-dropdown-menu"
          role="listbox"
          aria-label={label}
          tabIndex={-1}
        >
          {options.map((option) => (
            <IconDropdownItem
              key={option.value}
              {...option}
              testId={`${testId}-option-${option.value}`}
              active={option.value === value}
              onPick={() => {
                // Runs for the option already chosen too.
                onChange(option.value);
                closeIfOpen();
              }}
            />
          ))}
        </div>
      )}
    </div>
  );
}

interface IconDropdownTriggerProps {
  ref?: Ref<HTMLButtonElement>;
  testId?: string;
  icon?: string;
  label: string;
  /** What is chosen. Null shows the icon alone. */
  value: ReactNode;
  active?: boolean;
  /** Whether the list is open. Left out by a button without a list. */
  expanded?: boolean;
  onToggle: () => void;
}

/**
 * The spoken name adds the value only when it says more: the label Sort with the value Newest
 * gives "Sort: Newest", while a value that is null or equal to the label gives just Sort. With
 * `expanded` the button announces a listbox and whether it is open; without it, it is a toggle
 * whose `aria-pressed` is `active`.
 */
function IconDropdownTrigger({
  ref,
  testId,
  icon = "arrow-up-down",
  label,
  value,
  active,
  expanded,
  onToggle,
}: IconDropdownTriggerProps) {
  return (
    <button
      ref={ref}
      type="button"
      data-testid={testId}
      className="corvane-tap icon-dropdown-trigger corvane-ia"
      data-active={flagAttr(active)}
      aria-label={typeof value === "string" && value !== label ? `${label}: ${value}` : label}
      {...(expanded === undefined
        ? { "aria-pressed": active }
        : { "aria-haspopup": "listbox", "aria-expanded": expanded })}
      style={cssVars({ "--icon": iconCssUrl(icon) })}
      onClick={onToggle}
    >
      <span className="icon-dropdown-icon" aria-hidden="true" />
      {value !== null && (
        <>
          <span className="icon-dropdown-value">{value}</span>
          <span aria-hidden="true">▾</span>
        </>
      )}
    </button>
  );
}

interface IconDropdownItemProps {
  testId: string;
  label: string;
  count?: number | string;
  active: boolean;
  onPick: () => void;
}

function IconDropdownItem({ testId, label, count, active, onPick }: IconDropdownItemProps) {
  return (
    <button
      type="button"
      role="option"
      data-testid={testId}
      className="corvane-tap icon-dropdown-item corvane-ia"
      data-active={flagAttr(active)}
      aria-selected={active}
      onClick={onPick}
    >
      <span>{label}</span>
      {count ? <span className="icon-dropdown-item-n">{count}</span> : null}
    </button>
  );
}

export interface IconDropdownButtonProps {
  testId?: string;
  label: string;
  active?: boolean;
  onToggle: () => void;
  icon?: string;
  tap?: boolean;
}

/** The look of a dropdown for callers that open something of their own. */
export function IconDropdownButton({ testId, label, active, onToggle, icon, tap = false }: IconDropdownButtonProps) {
  // The label doubles as the value, which makes it visible text. No `expanded` is passed, so the
  // trigger doesn't announce a listbox that isn't drawn here.
  return (
    <div data-testid="icon-dropdown" className="icon-dropdown" data-paper={usePaper()} data-tap={flagAttr(tap)}>
      <IconDropdownTrigger
        testId={testId}
        icon={icon}
        label={label}
        value={label}
        active={active}
        onToggle={onToggle}
      />
    </div>
  );
}
