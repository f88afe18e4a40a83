/**
 * The second half of a double click still means the button or link that the first one went to. When that is gone by then,
 * as a book that has opened or a dialog that has closed, it does nothing to what has appeared in its place. Nor does an
 * Enter that is held down confirm what it has just asked for, go on with a neighbour, or take back what it did.
 */
export function keepPressesTogether(): void {
  let clicked: Element | null = null;
  let entered: EventTarget | null = null;
  const handleMouse = (event: MouseEvent) => {
    if (event.detail > 1) {
      if (clicked?.isConnected === false) drop(event);
    } else if (event.type === "mousedown") clicked = (event.target as Element).closest(PRESSED);
  };
  for (const kind of ["mousedown", "click", "dblclick"] as const) document.addEventListener(kind, handleMouse, true);
  document.addEventListener(
    "keydown",
    (event) => {
      if (event.key !== "Enter") return;
      if (!event.repeat) entered = event.target;
      else if (event.target !== entered || (event.target as Element).matches(PRESSED)) drop(event);
    },
    true,
  );
}

const PRESSED = "a, button";

function drop(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}
