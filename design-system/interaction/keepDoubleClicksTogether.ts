/**
 * The second half of a double click still means the button or link that the first one went to. When that is gone by then,
 * as a book that has opened or a dialog that has closed, it does nothing to what has appeared in its place.
 */
export function keepDoubleClicksTogether(): void {
  let pressed: Element | null = null;
  const handleMouse = (event: MouseEvent) => {
    if (event.detail < 2) {
      if (event.type === "mousedown") pressed = (event.target as Element).closest("a, button");
    } else if (pressed?.isConnected === false) {
      event.preventDefault();
      event.stopPropagation();
    }
  };
  for (const kind of ["mousedown", "click", "dblclick"] as const) document.addEventListener(kind, handleMouse, true);
}
