/**
 * The second half of a double click still means the button or link that the first one went to: it does nothing to what has
 * come up in its place, such as the words of a book that has opened. Nor does an Enter that is held down confirm what it
 * has just asked for, go on with a neighbour, or take back what it did.
 */
export function keepPressesTogether(): void {
  let clicked: Element | null = null;
  let entered: EventTarget | null = null;
  const handleMouse = (event: MouseEvent) => {
    // Whoever goes on pressing means what has come up.
    const isSecondHalf = event.detail > 0 && event.detail % 2 === 0;
    if (isSecondHalf) {
      if (clicked && !clicked.contains(event.target as Element)) drop(event);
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
