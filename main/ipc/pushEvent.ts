import type { WebContents } from "electron";
import type { EventChannel, EventPayload } from "#bridge/channels.ts";

/** Tells a window's page something that it didn't ask for. */
export function pushEvent<Event extends EventChannel>(to: WebContents, event: Event, payload: EventPayload<Event>) {
  to.send(event, payload);
}
