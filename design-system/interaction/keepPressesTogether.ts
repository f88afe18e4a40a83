import { swallow } from "./swallow.ts";

const PRESSED = "a, button, [data-once]";
/**
 * For these, a second press would do what the first one has only asked about, take back what it did, or do it all over
 * again.
 */
const PRESSED_ONCE = "a, [data-confirming], [data-armed], [aria-expanded], [aria-pressed], [data-once]";
/** The longest time between the halves of a double press of a key. */
const DOUBLE_PRESS_MS = 300;

/**
 * The second half of a double press means the button or link that the first one went to, and not what has come up in its
 * place meanwhile, such as the words of a book that has opened.
 */
export function keepPressesTogether(): void {
  keepClicksTogether();
  keepKeysTogether();
}

function keepClicksTogether(): void {
  let clicked: Element | null = null;
  const handleMouse = (event: MouseEvent) => {
    const target = event.target as Element;
    // Whoever goes on pressing means what has come up.
    const isSecondHalf = event.detail > 0 && event.detail % 2 === 0;
    if (isSecondHalf) {
      if (clicked && doesMore(clicked, target)) swallow(event);
    } else if (event.type === "mousedown") clicked = target.closest(PRESSED);
  };
  for (const kind of ["mousedown", "click", "dblclick"] as const) document.addEventListener(kind, handleMouse, true);
}

/**
 * Does the same for Enter and Space. A key that is held down presses once, too, but goes on typing in the field that it
 * began in.
 */
function keepKeysTogether(): void {
  let key = "";
  let pressed: Element | null = null;
  let pressedAt = 0;
  const handleKey = (event: KeyboardEvent) => {
    const target = event.target as Element;
    if (event.key !== key) pressed = null;
    key = event.key;
    if (key !== "Enter" && key !== " ") return;
    if (event.repeat) {
      if (target !== pressed || target.matches(PRESSED)) swallow(event);
    } else if (
      pressed?.matches(PRESSED) &&
      doesMore(pressed, target) &&
      event.timeStamp - pressedAt < DOUBLE_PRESS_MS
    ) {
      swallow(event);
    } else [pressed, pressedAt] = [target, event.timeStamp];
  };
  document.addEventListener("keydown", handleKey, true);
}

/** Whether a press on `target` would do more than repeat the one on `pressed`. */
function doesMore(pressed: Element, target: Element): boolean {
  return !pressed.contains(target) || pressed.matches(PRESSED_ONCE);
}
