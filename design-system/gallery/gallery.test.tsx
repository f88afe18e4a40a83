// @vitest-environment happy-dom
import { act, type ReactNode } from "react";
import { expect, test, vi } from "vitest";
import { LinkNavigatorContext } from "../interaction/useInAppLink.ts";
import { click, pointer, press, render, searches, type } from "../testing/render.ts";

const { given, heard, listenIn } = vi.hoisted(() => {
  /** The handlers that the samples were given, such as "FolioPager.onNext". */
  const given = new Set<string>();
  /** Those that were called since the last use. */
  const heard = new Set<string>();
  const noted = new WeakSet<object>();
  /** The same props, with handlers that note their calls. */
  const listenIn = (name: string, props: object): object => {
    const entries = Object.entries(props).map(([key, value]) => {
      const path = Array.isArray(props) ? name : `${name}.${key}`;
      if (typeof value === "function" && /^(on[A-Z].*|go|pick)$/.test(key) && !noted.has(value)) {
        given.add(path);
        const handler = (...args: unknown[]) => {
          heard.add(path);
          return value(...args);
        };
        noted.add(handler);
        return [key, handler];
      }
      const isPlain = Array.isArray(value) || (value instanceof Object && value.constructor === Object);
      return [key, isPlain && !("$$typeof" in value) ? listenIn(path, value) : value];
    });
    return Array.isArray(props) ? entries.map(([, value]) => value) : Object.fromEntries(entries);
  };
  return { given, heard, listenIn };
});

vi.mock("react/jsx-dev-runtime", async (load) => {
  const { jsxDEV, ...rest } = await load<typeof import("react/jsx-dev-runtime")>();
  const jsxOfSamples: typeof jsxDEV = (type, props, key, isStatic, source, self) => {
    const isSample = typeof type === "function" && source?.fileName?.endsWith(".gallery.tsx");
    return jsxDEV(type, isSample ? listenIn(type.name, props as object) : props, key, isStatic, source, self);
  };
  return { ...rest, jsxDEV: jsxOfSamples };
});

const LINK = "a link is followed";
// What the program doesn't follow itself is followed by the browser.
globalThis.window?.addEventListener("click", (event) => {
  if (event.defaultPrevented || !(event.target as Element).closest("a")) return;
  event.preventDefault();
  heard.add(LINK);
});

/** What is called by pulling at something, or by a press beside it. */
const OF_NO_CONTROL = [
  "ActionSheetScrim.onDismiss",
  "Mark.selection.onHandleDown",
  "ResizeGrip.onResizeStart",
  "UploadModal.onDismiss",
];

const NATIVE = "a, button, input, select, textarea";
const controls = () => [...document.querySelectorAll<HTMLElement>(`${NATIVE}, .corvane-ia, [tabindex="0"]`)];
const isField = (control: HTMLElement) => control.matches("select, textarea, input:not([type=checkbox])");

/** Ways to use a control: a field is filled in and then left, anything else is pressed. */
const USES = {
  press(button: HTMLElement) {
    pointer(button, "mouseover", 0, 0);
    click(button);
    pointer(button, "mouseout", 0, 0);
  },
  Enter: (field: HTMLElement) => press(field, "Enter", { ctrlKey: true }),
  Escape: (field: HTMLElement) => press(field, "Escape"),
  leave: (field: HTMLElement) =>
    act(() => {
      field.focus();
      field.blur();
    }),
  "press Enter on": (button: HTMLElement) => press(button, "Enter"),
  "press Space on": (button: HTMLElement) => press(button, " "),
};

interface Step {
  /** The control's place among those of the page. */
  place: number;
  use: keyof typeof USES;
}

function stepsFor(control: HTMLElement, place: number): Step[] {
  const uses = isField(control) ? (["Enter", "Escape", "leave"] as const) : (["press"] as const);
  return uses.map((use) => ({ place, use }));
}

function fillIn(field: HTMLElement): void {
  if (!(field instanceof HTMLSelectElement)) type(field as HTMLInputElement, "15");
  else {
    act(() => {
      field.selectedIndex = field.selectedIndex === 0 ? field.options.length - 1 : 0;
      field.dispatchEvent(new Event("change", { bubbles: true }));
    });
  }
}

/** Uses a control, and returns which handlers were called. */
function take({ place, use }: Step): string[] {
  const control = controls()[place]!;
  heard.clear();
  if (isField(control)) fillIn(control);
  USES[use](control);
  return [...heard];
}

const LONGEST_WAY = 3;
const sections = import.meta.glob<{ default: () => ReactNode }>("../*/*.gallery.tsx", { eager: true });

/**
 * Uses each control of each section, and what comes up then. All that a piece can be asked to do is done by something; what
 * is busy does nothing; a press doesn't also follow the link around it; keys do what the mouse does.
 */
test.each(Object.entries(sections))("%s: each control does its part", (_path, { default: Section }) => {
  let time = 0;
  const section = () => (
    <LinkNavigatorContext key={time++} value={() => void heard.add(LINK)}>
      <Section />
    </LinkNavigatorContext>
  );
  given.clear();
  const { rerender } = render(section());
  const uncalled = new Set([...given].filter((handler) => !OF_NO_CONTROL.includes(handler)));
  const faults: string[] = [];
  const tried = new Set<string>();
  const ways = controls().flatMap((control, place) => stepsFor(control, place).map((step) => [step]));
  for (const way of ways) {
    const step = way.at(-1)!;
    const goNear = () => {
      rerender(section());
      for (const former of way.slice(0, -1)) take(former);
      return controls();
    };
    const before = goNear();
    const control = before[step.place]!;
    const { outerHTML } = control;
    const isBusy = control.matches("[aria-busy=true]");
    const called = take(step);
    for (const handler of called) uncalled.delete(handler);
    const note = (fault: string) => faults.push(`${step.use} ${outerHTML.slice(0, 300)}: ${fault}`);
    if (isBusy && called.length > 0) note(`busy, and yet ${called}`);
    if (called.length > 1 && called.includes(LINK)) note(`${called}`);
    for (const found of searches.flatMap((search) => search())) note(`leaves ${found}`);

    for (const [place, next] of controls().entries()) {
      const kind = next.className + next.textContent;
      if (way.length === LONGEST_WAY || before.includes(next) || tried.has(kind)) continue;
      tried.add(kind);
      ways.push(...stepsFor(next, place).map((further) => [...way, further]));
    }
    // The browser minds the keys of its own controls.
    if (control.matches(`${NATIVE}, [aria-hidden=true]`)) continue;
    for (const use of ["press Enter on", "press Space on"] as const) {
      goNear();
      const byKey = take({ ...step, use });
      if (`${byKey}` !== `${called}`) note(`${called || "nothing"}, but by key ${byKey || "nothing"}`);
    }
  }
  rerender(section());
  expect(faults).toEqual([]);
  expect([...uncalled], "what no control does").toEqual([]);
});
