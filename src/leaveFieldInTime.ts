/**
 * Many a field is saved when it is left. One that goes away with its screen, by the Back key or button of the mouse, would
 * never be: React tells nothing to what it removes. To be called before the router is made, which listens there, too.
 */
export function leaveFieldOnBack(): void {
  window.addEventListener("popstate", () => {
    const field = document.activeElement;
    if (field instanceof HTMLElement && field.matches("input, textarea")) field.blur();
  });
}
