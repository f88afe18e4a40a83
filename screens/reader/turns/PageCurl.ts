import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { FLIP_MS, type FlipBook, type Point } from "./flipBook.ts";
import type { TurnDirection } from "./useReaderTurnStore.ts";

/** After this time a curl is taken away, even if it has not come to its end. */
const SAFETY_MS = 1900;
/** A released page falls to its side within this time. */
const CURL_RELEASE_MS = 160;

let activePageCurl: PageCurl | undefined;

export function closePageCurl(): void {
  activePageCurl?.close();
}

/** The element whose page curls. */
export function curlHost(): HTMLElement | null {
  return document.querySelector<HTMLElement>("[data-curl-host]");
}

/**
 * One turn of the page as a curl. From the start a copy of the old page lies over the real one, which can be given its
 * new text unseen; then the copy is turned away. There is only one curl at a time.
 */
export class PageCurl {
  readonly #host: HTMLElement;
  readonly #direction: TurnDirection;
  readonly #layer = document.createElement("div");
  readonly #oldPage: HTMLElement;
  #book: FlipBook | undefined;
  #isClosed = false;
  #ended = Promise.withResolvers<void>();

  constructor(host: HTMLElement, direction: TurnDirection) {
    closePageCurl();
    activePageCurl = this;
    this.#host = host;
    this.#direction = direction;
    this.#layer.className = "page-curl";
    this.#layer.dataset.testid = "page-curl";
    this.#oldPage = this.#copyPage();
    host.after(this.#layer);
    const { offsetWidth: width, offsetHeight: height } = host;
    this.#log("covered", { width, height, pages: this.#layer.childElementCount });
  }

  /** Turns the page by itself. Resolves when it lies flat. */
  async flip(): Promise<void> {
    const book = await this.#openBook();
    if (!book) return;
    if (this.#direction === "next") {
      book.flipNext("bottom");
    } else {
      const height = this.#layer.clientHeight;
      const to = { x: this.#oppositeEdge, y: height * 0.9 };
      const from = { x: this.#edge, y: height - 2 };
      this.#take(from);
      await this.#carry(from, to, FLIP_MS);
      this.#book?.userStop(to);
    }
    await this.#end();
  }

  /** The page follows the finger from its edge. False when the curl was closed before it could. */
  async grab(point: Point): Promise<boolean> {
    const book = await this.#openBook();
    if (!book) return false;
    this.#take(this.#toLayer(point));
    return true;
  }

  move(point: Point): void {
    this.#moveTo(this.#toLayer(point));
  }

  /** A page can be taken by its right edge only. One that comes back is taken there, too, and was turned before. */
  #take(finger: Point): void {
    const { clientWidth } = this.#layer;
    this.#book?.startUserTouch({ x: clientWidth - 2, y: finger.y });
    this.#book?.userMove({ x: clientWidth - 12, y: finger.y }, true);
    this.#moveTo(finger);
  }

  /** The finger holds a page by its edge, or, on the way back, where it is folded. */
  #moveTo({ x, y }: Point): void {
    this.#book?.userMove({ x: this.#direction === "next" ? x : 2 * x - this.#layer.clientWidth, y }, true);
  }

  /** Lets go of the page, which falls to the nearer side, or back where it may not turn. True when it has been turned. */
  async release(point: Point, mayTurn: boolean): Promise<boolean> {
    const from = this.#toLayer(point);
    const middle = this.#layer.clientWidth / 2;
    const isTurned = mayTurn && (this.#direction === "next" ? from.x < middle : from.x > middle);
    this.#log("release", { x: from.x, width: this.#layer.clientWidth, turned: isTurned });
    const to = { x: isTurned ? this.#oppositeEdge : this.#edge, y: from.y };
    await this.#carry(from, to, CURL_RELEASE_MS);
    if (!isTurned) return false;
    this.#book?.userStop(to);
    await this.#end();
    return true;
  }

  /** Moves the page as a finger would. */
  async #carry(from: Point, to: Point, duration: number): Promise<void> {
    for (let start = performance.now(), part = 0; part < 1 && !this.#isClosed; ) {
      part = Math.min(1, ((await nextFrame()) - start) / duration);
      this.#moveTo({ x: from.x + (to.x - from.x) * part, y: from.y + (to.y - from.y) * part });
    }
  }

  close(): void {
    if (this.#isClosed) return;
    this.#isClosed = true;
    if (activePageCurl === this) activePageCurl = undefined;
    this.#book?.destroy();
    this.#book = undefined;
    this.#layer.remove();
    this.#ended.resolve();
    this.#log("closed");
  }

  #log(what: string, fields: object = {}): void {
    clientLogger.info(`[pageCurl] ${what}`, { dir: this.#direction, ...fields });
  }

  /** Where the finger holds a page that lies flat. */
  get #edge(): number {
    return this.#direction === "next" ? this.#layer.clientWidth - 2 : 2;
  }

  get #oppositeEdge(): number {
    return this.#direction === "next" ? 0 : this.#layer.clientWidth - 2;
  }

  #toLayer({ x, y }: Point): Point {
    const { left, top } = this.#layer.getBoundingClientRect();
    return { x: x - left, y: y - top };
  }

  /** To be called when the real page has its new text. Undefined when the curl was closed meanwhile. */
  async #openBook(): Promise<FlipBook | undefined> {
    const [{ openFlipBook }] = await Promise.all([import("./flipBook.ts"), nextFrame()]);
    this.#log("library loaded");
    if (this.#isClosed) return undefined;
    const newPage = this.#copyPage();
    const book = openFlipBook(this.#layer.appendChild(document.createElement("div")), {
      pages: this.#direction === "next" ? [this.#oldPage, newPage] : [newPage, this.#oldPage],
      width: this.#host.offsetWidth,
      height: this.#host.offsetHeight,
    });
    this.#book = book;
    this.#log("book loaded", { children: this.#layer.lastElementChild?.childElementCount });
    book.on("changeState", ({ data: state }) => {
      this.#log("state", { state });
      if (state === "read") this.#ended.resolve();
    });
    const draw = (time: number) => {
      if (this.#isClosed) return;
      book.render.render(time);
      requestAnimationFrame(draw);
    };
    // The time that frames go by, which may lie before now.
    draw(Number(document.timeline.currentTime));
    return book;
  }

  async #end(): Promise<void> {
    const safety = setTimeout(() => {
      this.#log("safety timeout", { closed: this.#isClosed });
      this.#ended.resolve();
    }, SAFETY_MS);
    await this.#ended.promise;
    clearTimeout(safety);
    this.close();
  }

  #copyPage(): HTMLElement {
    const page = document.createElement("div");
    page.className = "page-curl-page";
    const copy = clonePageForCurl(this.#host);
    page.append(copy);
    this.#layer.append(page);
    copy.scrollTop = this.#host.scrollTop;
    return page;
  }
}

/** A copy of the page that can't be taken for the page itself. */
function clonePageForCurl(host: HTMLElement): HTMLElement {
  const copy = host.cloneNode(true) as HTMLElement;
  copy.ariaHidden = "true";
  for (const element of [copy, ...copy.querySelectorAll("*")]) {
    for (const name of ["data-testid", "id", "data-tour-target", "data-curl-host", "data-turn"]) {
      element.removeAttribute(name);
    }
  }
  return copy;
}

function nextFrame(): Promise<number> {
  return new Promise(requestAnimationFrame);
}
