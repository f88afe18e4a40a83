import { useRef } from "react";

/** For a control whose place a text field takes: the control has the focus again once the field was left by a key. */
export function useReturnedFocus<E extends HTMLElement>() {
  const due = useRef(false);
  return {
    ref: (control: E | null) => {
      if (control === null || !due.current) return;
      due.current = false;
      control.focus();
    },
    returnFocus: () => {
      due.current = true;
    },
  };
}
