/**
 * Many a field is saved when it is left. One that goes away with its screen, by the Back key or button of the mouse, or with
 * the window, would never be: React tells nothing to what it removes. To be called before the router is made and any screen
 * is drawn, which listen there, too.
 */
export function leaveFieldInTime(): void {
  for (const end of ["popstate", "pagehide"]) {
    window.addEventListener(end, () => {
      const field = document.activeElement;
      if (field instanceof HTMLElement && field.matches("input, textarea")) field.blur();
    });
  }
}
