import { format } from "node:util";
import { act, type ReactNode } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, expect, vi } from "vitest";
import { takeLeftovers } from "./leftovers.ts";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

const roots: Root[] = [];

/** What looks chosen or open, and doesn't say so to those who can't see it. */
function unspokenStates(): string[] {
  const looks = ["active", "current", "expanded", "open", "selected"].map((state) => `[data-${state}=""]`).join();
  const says = ["checked", "current", "expanded", "pressed", "selected"].map((state) => `[aria-${state}]`).join();
  const buttons = document.querySelectorAll(`:is(a, button):is(${looks}):not(${says})`);
  const openers = document.querySelectorAll("[aria-haspopup]:not([aria-expanded])");
  return Array.from([...buttons, ...openers], ({ outerHTML }) => outerHTML);
}

/** What React finds wrong with the elements that it was given. */
const complaints: string[] = [];
const { error: logError } = console;
console.error = (...said) => {
  const text = format(...said);
  if (/"key"|same key|uncontrolled input|cannot be a (descendant|child)|while rendering|Invalid DOM/.test(text)) {
    complaints.push(text);
  }
  logError(...said);
};

/** Alerts without a text: such an element stands only where an alert may come later. */
const emptyAlerts = () =>
  [...document.querySelectorAll("[role=alert]")]
    .filter((alert) => !alert.textContent)
    .map(({ outerHTML }) => outerHTML);

/** Buttons without a type, which would send the form that they stand in. */
const untypedButtons = () => Array.from(document.querySelectorAll("button:not([type])"), ({ outerHTML }) => outerHTML);

/** Forms whose sending would load the window anew. */
const sentForms: string[] = [];
globalThis.document?.addEventListener("submit", ({ defaultPrevented, target }) => {
  if (!defaultPrevented) sentForms.push((target as Element).outerHTML);
});

/** Searches for faults that are made at the end of each test, and should never find anything. */
export const searches = [
  unspokenStates,
  emptyAlerts,
  untypedButtons,
  () => sentForms.splice(0),
  () => complaints.splice(0),
];

afterEach(() => {
  const found = searches.map((search) => search());
  // Whatever was found, the next test begins with an empty page.
  act(() => {
    for (const root of roots.splice(0)) root.unmount();
  });
  document.body.replaceChildren();
  const leftovers = takeLeftovers();
  expect(found).toEqual(searches.map(() => []));
  expect(leftovers, "what was begun on the page and didn't end with it").toEqual([]);
});

/** Renders into the document until the test ends. The same call with another node renders it anew. */
export function render(node: ReactNode): { rerender: (node: ReactNode) => void } {
  const root = createRoot(document.body.appendChild(document.createElement("div")));
  roots.push(root);
  const rerender = (next: ReactNode) => act(() => root.render(next));
  rerender(node);
  return { rerender };
}

/** Lets what is under way in the page come to its end. Counted in turns: on a busy machine each takes its time. */
export function settle(): Promise<void> {
  return act(async () => {
    for (let turn = 0; turn < 20; turn++) await new Promise((resolve) => setTimeout(resolve, 1));
  });
}

type HappyWindow = Window & { happyDOM: { setViewport(size: { width: number }): void } };

/** Makes the window narrower or wider until the returned function is called. */
export function setWindowWidth(width: number): () => void {
  const { happyDOM, innerWidth } = window as unknown as HappyWindow;
  act(() => happyDOM.setViewport({ width }));
  return () => act(() => happyDOM.setViewport({ width: innerWidth }));
}

/**
 * Observers of sizes are told of what they begin to observe, as by a browser, and again when the returned function is
 * called. Lasts until globals are no longer stubbed.
 */
export function observeSizes(): () => void {
  const observing = new Set<() => void>();
  vi.stubGlobal(
    "ResizeObserver",
    class {
      readonly observe: (element: Element) => void;
      readonly disconnect: () => void;
      constructor(tell: () => void) {
        const observed = new Set<Element>();
        this.observe = (element) => {
          observing.add(tell);
          // An element that is observed already isn't told of again.
          if (!observed.has(element)) queueMicrotask(tell);
          observed.add(element);
        };
        this.disconnect = () => {
          observing.delete(tell);
          observed.clear();
        };
      }
    },
  );
  return () =>
    act(() => {
      for (const tell of observing) tell();
    });
}

export function byTestId<E extends HTMLElement = HTMLElement>(testId: string): E {
  const element = document.querySelector<E>(`[data-testid="${testId}"]`);
  if (element === null) throw new Error(`nothing with the test id ${testId} in ${document.body.innerHTML}`);
  return element;
}

export function click(element: HTMLElement): void {
  act(() => element.click());
}

/** Clicks twice as a mouse does, with the number of the click. */
export function doubleClick(element: HTMLElement): void {
  for (const detail of [1, 2]) {
    for (const kind of ["mousedown", "click"]) {
      act(() => void element.dispatchEvent(new MouseEvent(kind, { bubbles: true, cancelable: true, detail })));
    }
  }
}

export function press(element: EventTarget, key: string, init: KeyboardEventInit = {}): void {
  act(() => {
    element.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true, ...init }));
  });
}

/** Types into an input the way React notices. */
export function type(input: HTMLInputElement | HTMLTextAreaElement, value: string): void {
  const { set } = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(input), "value")!;
  act(() => {
    set!.call(input, value);
    input.dispatchEvent(new Event("input", { bubbles: true }));
  });
}

/** The elements that have captured a pointer. They hear of it wherever it goes, until it is released. */
const captors = new Map<number, Element>();
if (globalThis.Element) {
  Element.prototype.setPointerCapture = function (pointerId) {
    captors.set(pointerId, this);
  };
  Element.prototype.hasPointerCapture = function (pointerId) {
    return captors.get(pointerId) === this;
  };
}

export function pointer(element: EventTarget, kind: string, x: number, y: number, init: PointerEventInit = {}): void {
  const event = new PointerEvent(kind, {
    clientX: x,
    clientY: y,
    bubbles: true,
    cancelable: true,
    pointerId: 1,
    ...init,
  });
  if (kind === "pointerdown") captors.delete(event.pointerId);
  const target = captors.get(event.pointerId) ?? element;
  act(() => void target.dispatchEvent(event));
  if (kind === "pointerup" || kind === "pointercancel") captors.delete(event.pointerId);
}
