import type { EventEmitter } from "node:events";

/** The first argument of Electron's event listeners: can be refused, and carries the event's details. */
export class ShellEvent {
  defaultPrevented = false;

  preventDefault(): void {
    this.defaultPrevented = true;
  }
}

/** Calls the listeners. True when none of them refused. */
export function emitEvent(emitter: EventEmitter, name: string, details: object = {}, ...args: unknown[]): boolean {
  const event = Object.assign(new ShellEvent(), details);
  emitter.emit(name, event, ...args);
  return !event.defaultPrevented;
}
