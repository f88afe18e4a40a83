/** The event ends here: whatever lies around the control, a link for example, doesn't take it for its own. */
export function swallow(event: Pick<Event, "preventDefault" | "stopPropagation">): void {
  event.preventDefault();
  event.stopPropagation();
}
