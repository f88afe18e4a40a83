interface EscapeListener {
  onEscape: () => void;
  /** Keeps the key from the listeners that were there before: an open list closes, the dialog under it stays. */
  exclusive: boolean;
}

const listeners: EscapeListener[] = [];

function handleKeyDown(event: KeyboardEvent): void {
  // An Escape that ends the composition of a Chinese, Japanese or Korean word belongs to the input method.
  if (event.key !== "Escape" || event.defaultPrevented || event.isComposing) return;
  for (const listener of listeners.toReversed()) {
    listener.onEscape();
    if (listener.exclusive) {
      event.preventDefault();
      return;
    }
  }
}

/** Listens for Escape, newest listener first. Returns the remover. */
export function listenForEscape(listener: EscapeListener): () => void {
  if (listeners.length === 0) document.addEventListener("keydown", handleKeyDown);
  listeners.push(listener);
  return () => {
    listeners.splice(listeners.indexOf(listener), 1);
    if (listeners.length === 0) document.removeEventListener("keydown", handleKeyDown);
  };
}
