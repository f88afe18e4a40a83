import { type FlipRender, PageFlip } from "page-flip/dist/js/page-flip.module.js";

export type { Point } from "page-flip/dist/js/page-flip.module.js";

export const FLIP_MS = 700;

/** The library draws in a loop that never ends, also when the book is gone. This book is drawn by its owner. */
export class FlipBook extends PageFlip {
  #render!: FlipRender;

  override get render(): FlipRender {
    return this.#render;
  }

  override set render(render: FlipRender) {
    render.start = render.update;
    this.#render = render;
  }

  override destroy(): void {
    this.getUI().removeHandlers();
    super.destroy();
  }
}

export interface FlipBookOptions {
  /** The page that moves, and the one below it. */
  pages: HTMLElement[];
  width: number;
  height: number;
}

export function openFlipBook(element: HTMLElement, { pages, width, height }: FlipBookOptions): FlipBook {
  const book = new FlipBook(element, {
    width,
    height,
    size: "fixed",
    startPage: 0,
    usePortrait: true,
    showCover: false,
    drawShadow: true,
    maxShadowOpacity: 0.5,
    flippingTime: FLIP_MS,
    useMouseEvents: false,
    showPageCorners: false,
    mobileScrollSupport: false,
    autoSize: false,
  });
  book.loadFromHTML(pages);
  return book;
}
