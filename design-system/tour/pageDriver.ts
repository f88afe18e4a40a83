import { TOUR_BUBBLE_SELECTOR } from "../interaction/outsidePress.ts";

export interface Point {
  x: number;
  y: number;
}

/** The functions here do what a hand would do on the page, for scripts that show how the program is used. */
export function queryOne(selector: string): HTMLElement | null {
  return document.querySelector<HTMLElement>(selector);
}

export function findVisible(selector: string): HTMLElement | null {
  return [...document.querySelectorAll<HTMLElement>(selector)].find(isVisibleTarget) ?? null;
}

export function isVisibleTarget(element: HTMLElement): boolean {
  const { width, height, top, bottom } = element.getBoundingClientRect();
  return width >= 1 && height >= 1 && bottom > 0 && top < innerHeight && !element.closest(TOUR_BUBBLE_SELECTOR);
}

export function centerOf(element: Element): Point {
  const { x, y, width, height } = element.getBoundingClientRect();
  return { x: Math.round(x + width / 2), y: Math.round(y + height / 2) };
}

export function hasSkeleton(element: Element): boolean {
  return element.querySelector('[data-testid$="skeleton"]') !== null;
}

export function isAnimating(element: Element): boolean {
  return document.getAnimations().some(({ playState, effect }) => {
    const target = playState === "running" && effect instanceof KeyframeEffect ? effect.target : null;
    return target !== null && (target.contains(element) || element.contains(target));
  });
}

export function testIdOf(element: HTMLElement): string {
  return element.dataset.testid ?? element.dataset.instance ?? "";
}

export function fieldValueOf(element: Element | null): string | undefined {
  return isField(element) ? element.value : undefined;
}

function isField(element: Element | null): element is HTMLInputElement | HTMLTextAreaElement {
  return element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement;
}

export function focusWithoutScroll(element: HTMLElement): void {
  element.focus({ preventScroll: true });
}

/** Shows where something is about to be tapped. */
export function showTapRipple({ x, y }: Point): void {
  if (typeof document === "undefined") return;
  const ripple = document.createElement("span");
  ripple.className = "tour-tap";
  ripple.dataset.paper =
    document.elementFromPoint(x, y)?.closest<HTMLElement>("[data-paper]")?.dataset.paper ?? "light";
  ripple.style.cssText = `--tap-x: ${x}px; --tap-y: ${y}px`;
  ripple.addEventListener("animationend", () => ripple.remove());
  document.body.append(ripple);
}

export function dispatchSyntheticClick(element: Element, { x, y }: Point): void {
  const init = { bubbles: true, cancelable: true, button: 0, clientX: x, clientY: y };
  const pointer = { ...init, pointerType: "mouse", isPrimary: true };
  element.dispatchEvent(new PointerEvent("pointerdown", pointer));
  element.dispatchEvent(new MouseEvent("mousedown", init));
  element.dispatchEvent(new PointerEvent("pointerup", pointer));
  element.dispatchEvent(new MouseEvent("mouseup", init));
  element.dispatchEvent(new MouseEvent("click", init));
}

/**
 * Writes a text into a field as typing would. It goes past the setter that the UI framework puts on the field, so that
 * the framework sees a change.
 */
export function setNativeValue(field: HTMLInputElement | HTMLTextAreaElement, text: string): void {
  Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), "value")?.set?.call(field, text);
  field.dispatchEvent(new Event("input", { bubbles: true }));
}

/** Carries a text file over the element; the returned function lets it fall. */
export function dispatchFileDrop(element: Element, name: string, text: string, { x, y }: Point): () => void {
  const dataTransfer = new DataTransfer();
  dataTransfer.items.add(new File([text], name, { type: "text/plain" }));
  const send = (kind: string) =>
    element.dispatchEvent(
      new DragEvent(kind, { bubbles: true, cancelable: true, clientX: x, clientY: y, dataTransfer }),
    );
  send("dragenter");
  send("dragover");
  return () => {
    send("drop");
  };
}

/** Calls back on whatever may move things on the page. Returns the function that ends it. */
export function observeLayout(callback: () => void, elements: readonly (Element | null | undefined)[]): () => void {
  const tree = new MutationObserver(callback);
  tree.observe(document.body, { childList: true, subtree: true });
  const sizes = new ResizeObserver(callback);
  for (const element of elements) if (element) sizes.observe(element);
  document.addEventListener("animationend", callback, true);
  return () => {
    tree.disconnect();
    sizes.disconnect();
    document.removeEventListener("animationend", callback, true);
  };
}
