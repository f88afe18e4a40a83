import { type KeyboardEvent, type RefObject, useEffect, useRef } from "react";

const STEPS: Record<string, number> = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 };

/** The row that an arrow, Home or End key leads to; undefined for every other key. */
function arrowTarget(event: KeyboardEvent<HTMLElement>, rows: HTMLElement[]): HTMLElement | undefined {
  if (event.key === "Home") return rows[0];
  if (event.key === "End") return rows.at(-1);
  const step = STEPS[event.key];
  if (step === undefined || rows.length === 0) return undefined;
  const at = rows.indexOf(document.activeElement as HTMLElement);
  if (at === -1) return step > 0 ? rows[0] : rows.at(-1);
  return rows[(at + step + rows.length) % rows.length];
}

/** For the element around a list of buttons or links: the arrow keys walk through them. */
export function walkWithArrows(event: KeyboardEvent<HTMLElement>): void {
  if (event.target instanceof HTMLInputElement || event.target instanceof HTMLTextAreaElement) return;
  const rows = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="option"], [role^="menuitem"]')];
  const target = arrowTarget(event, rows);
  if (target === undefined) return;
  event.preventDefault();
  target.focus();
}

/** For radio buttons and tabs, where Tab stops only once: the arrow keys choose. */
export function chooseWithArrows(event: KeyboardEvent<HTMLElement>): void {
  const target = arrowTarget(event, [...event.currentTarget.querySelectorAll<HTMLElement>("[role=radio], [role=tab]")]);
  if (target === undefined) return;
  event.preventDefault();
  target.focus();
  target.click();
}

/** A list that goes away with the focus inside gives it back to the button that opened it. */
export function useTriggerFocus(open: boolean): RefObject<HTMLButtonElement | null> {
  const trigger = useRef<HTMLButtonElement>(null);
  const wasOpen = useRef(open);
  useEffect(() => {
    if (wasOpen.current && !open && document.activeElement === document.body) trigger.current?.focus();
    wasOpen.current = open;
  }, [open]);
  return trigger;
}
