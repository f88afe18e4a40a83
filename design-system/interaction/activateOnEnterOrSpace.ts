import type { KeyboardEvent } from "react";

/** Gives an element that isn't a button the keys of one. */
export function activateOnEnterOrSpace(activate: (() => void) | undefined) {
  return (event: KeyboardEvent): void => {
    // A control inside it has its own use for these keys.
    if (event.target !== event.currentTarget || (event.key !== "Enter" && event.key !== " ")) return;
    event.preventDefault();
    if (!event.repeat) activate?.();
  };
}
