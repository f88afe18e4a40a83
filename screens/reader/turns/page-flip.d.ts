/** The part that we use of a library without types. */
declare module "page-flip/dist/js/page-flip.module.js" {
  export interface Point {
    x: number;
    y: number;
  }

  export interface FlipRender {
    start(): void;
    update(): void;
    render(time: number): void;
  }

  export interface FlipSettings {
    width: number;
    height: number;
    size: "fixed" | "stretch";
    startPage: number;
    usePortrait: boolean;
    showCover: boolean;
    drawShadow: boolean;
    maxShadowOpacity: number;
    flippingTime: number;
    useMouseEvents: boolean;
    showPageCorners: boolean;
    mobileScrollSupport: boolean;
    autoSize: boolean;
  }

  export class PageFlip {
    constructor(element: HTMLElement, settings: Partial<FlipSettings>);
    get render(): FlipRender;
    set render(render: FlipRender);
    loadFromHTML(pages: HTMLElement[]): void;
    flipNext(corner: "top" | "bottom"): void;
    startUserTouch(point: Point): void;
    userMove(point: Point, isTouch: boolean): void;
    userStop(point: Point): void;
    on(event: "changeState", listener: (event: { data: string }) => void): this;
    getUI(): { removeHandlers(): void };
    destroy(): void;
  }
}
