/** Follows the mouse from a press until its release, wherever it goes and whatever becomes of the component. */
export function startPointerDrag(
  press: { preventDefault: () => void },
  active: { current: boolean },
  onMove: (event: MouseEvent) => void,
  cursor?: string,
): void {
  press.preventDefault();
  active.current = true;
  document.body.style.userSelect = "none";
  if (cursor !== undefined) document.body.style.cursor = cursor;
  const release = () => {
    active.current = false;
    document.body.style.userSelect = "";
    document.body.style.cursor = "";
    document.removeEventListener("mousemove", onMove);
    document.removeEventListener("mouseup", release);
  };
  document.addEventListener("mousemove", onMove);
  document.addEventListener("mouseup", release);
}
