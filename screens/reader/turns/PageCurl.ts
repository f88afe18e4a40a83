import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { FLIP_MS, type FlipBook, type Point } from "./flipBook.ts";
import type { TurnDirection } from "./useReaderTurnStore.ts";

/** A curl that has not come to its end by then is taken away. */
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
  }

  /** Turns the page by itself. Resolves when it lies flat. */
  async flip(): Promise<void> {
    const book = await this.#openBook();
    if (!book) return;
    if (this.#direction === "next") {
      book.flipNext("bottom");
    } else {
      // Left to itself, a page that comes back is out of sight for half of its way.
      const corner = { x: this.#edge, y: this.#layer.clientHeight - 2 };
      book.startUserTouch(corner);
      await this.#carry(corner, this.#oppositeEdge, FLIP_MS);
      book.userStop({ x: this.#oppositeEdge, y: corner.y });
    }
    await this.#end();
  }

  /** The page follows the finger from its edge. False when the curl was closed before it could. */
  async grab(point: Point): Promise<boolean> {
    const book = await this.#openBook();
    if (!book) return false;
    book.startUserTouch({ x: this.#edge, y: this.#toLayer(point).y });
    this.move(point);
    return true;
  }

  move(point: Point): void {
    this.#book?.userMove(this.#toLayer(point), true);
  }

  /** Lets go of the page, which falls to the nearer side. True when it has been turned. */
  async release(point: Point): Promise<boolean> {
    const from = this.#toLayer(point);
    const middle = this.#layer.clientWidth / 2;
    const isTurned = this.#direction === "next" ? from.x < middle : from.x > middle;
    clientLogger.info("[pageCurl] release", { dir: this.#direction, x: from.x, turned: isTurned });
    const to = isTurned ? this.#oppositeEdge : this.#edge;
    await this.#carry(from, to, CURL_RELEASE_MS);
    if (!isTurned) return false;
    this.#book?.userStop({ x: to, y: from.y });
    await this.#end();
    return true;
  }

  /** Moves the page as a finger would, fast at first: near the edge there is no text to be seen moving. */
  async #carry(from: Point, x: number, duration: number): Promise<void> {
    for (let start = performance.now(), part = 0; part < 1 && !this.#isClosed; ) {
      part = Math.min(1, ((await nextFrame()) - start) / duration);
      this.#book?.userMove({ x: x + (from.x - x) * (1 - part) ** 2, y: from.y }, true);
    }
  }

  close(): void {
    if (this.#isClosed) return;
    this.#isClosed = true;
    if (activePageCurl === this) activePageCurl = undefined;
    this.#book?.destroy();
    this.#layer.remove();
    this.#ended.resolve();
    clientLogger.info("[pageCurl] closed", { dir: this.#direction });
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
    if (this.#isClosed) return undefined;
    const newPage = this.#copyPage();
    const isNext = this.#direction === "next";
    const book = openFlipBook(this.#layer.appendChild(document.createElement("div")), {
      pages: isNext ? [this.#oldPage, newPage] : [newPage, this.#oldPage],
      startPage: isNext ? 0 : 1,
      width: this.#host.offsetWidth,
      height: this.#host.offsetHeight,
    });
    this.#book = book;
    book.on("changeState", ({ data: state }) => {
      clientLogger.info("[pageCurl] state", { dir: this.#direction, state });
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
    const safety = setTimeout(() => this.#ended.resolve(), SAFETY_MS);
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

/** A copy that nothing takes for the page itself. */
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
