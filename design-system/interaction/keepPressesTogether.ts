/** Between the halves of a double press of a key. */
const DOUBLE_PRESS_MS = 300;

/**
 * The second half of a double click still means the button or link that the first one went to: it does nothing to what has
 * come up in its place, such as the words of a book that has opened. It neither confirms what the first one has asked for,
 * nor closes the menu that it has opened.
 * Nor does an Enter that is pressed twice go on with what has got the focus meanwhile, and one that is held down doesn't
 * take back what it did, either.
 */
export function keepPressesTogether(): void {
  let clicked: Element | null = null;
  let entered: Element | null = null;
  let enteredAt = 0;
  const handleMouse = (event: MouseEvent) => {
    // Whoever goes on pressing means what has come up.
    const isSecondHalf = event.detail > 0 && event.detail % 2 === 0;
    if (isSecondHalf) {
      if (clicked && (!clicked.contains(event.target as Element) || clicked.matches(PRESSED_ONCE))) drop(event);
    } else if (event.type === "mousedown") clicked = (event.target as Element).closest(PRESSED);
  };
  for (const kind of ["mousedown", "click", "dblclick"] as const) document.addEventListener(kind, handleMouse, true);
  document.addEventListener(
    "keydown",
    (event) => {
      const target = event.target as Element;
      if (event.key !== "Enter") entered = null;
      else if (event.repeat) {
        if (target !== entered || target.matches(PRESSED)) drop(event);
      } else if (entered?.matches(PRESSED) && target !== entered && event.timeStamp - enteredAt < DOUBLE_PRESS_MS) {
        drop(event);
      } else [entered, enteredAt] = [target, event.timeStamp];
    },
    true,
  );
}

const PRESSED = "a, button, [data-turns]";
/** A second press would do what the first one has only asked about, or take back what it did. */
const PRESSED_ONCE = "[data-confirming], [data-armed], [aria-expanded], [data-turns]";

function drop(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}
