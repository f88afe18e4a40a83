import type { WebFrameMain } from "electron";
import { originOf } from "./addresses.ts";

/** A frame as listeners see it; its ids only tell frames apart. */
export class Frame implements Pick<WebFrameMain, "url" | "origin" | "processId" | "routingId"> {
  static #last = 0;
  readonly parent: Frame | null;
  readonly processId = process.pid;
  readonly routingId = ++Frame.#last;
  url = "";

  constructor(parent: Frame | null) {
    this.parent = parent;
  }

  get top(): Frame {
    return this.parent?.top ?? this;
  }

  get origin(): string {
    return originOf(this.url);
  }
}

/** The frames of a page, by the names that DevTools gives them. */
export class FrameTree {
  readonly main = new Frame(null);
  readonly #others = new Map<string, Frame>();

  get(id: string): Frame {
    return this.#others.get(id) ?? this.main;
  }

  add(id: string, parentId: string): Frame {
    const frame = new Frame(this.get(parentId));
    this.#others.set(id, frame);
    return frame;
  }

  remove(id: string): void {
    this.#others.delete(id);
  }
}
