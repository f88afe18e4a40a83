// @vitest-environment happy-dom
import { act, type ReactNode } from "react";
import { expect, test, vi } from "vitest";
import { PaperContext } from "../foundations/PaperContext.ts";
import { LinkNavigatorContext } from "../interaction/useInAppLink.ts";
import { compareOutlines, outline } from "../testing/outline.ts";
import { click, pointer, press, render, setWindowWidth, type } from "../testing/render.ts";

const { heard, listenIn } = vi.hoisted(() => {
  const isPlain = (value: unknown) =>
    Array.isArray(value) || (value instanceof Object && Object.getPrototypeOf(value) === Object.prototype);
  const tell = (value: unknown) => (value instanceof Object && !isPlain(value) ? "event" : JSON.stringify(value));
  /** The handlers of the samples that were called, and what they were told. */
  const heard: string[] = [];
  const heeded = new WeakSet<object>();
  /** The same props, with handlers that note their calls. */
  const listenIn = (name: string, props: object): object => {
    if ("$$typeof" in props) return props;
    const entries = Object.entries(props).map(([key, value]) => {
      const path = `${name}.${key}`;
      if (typeof value !== "function") return [key, isPlain(value) ? listenIn(path, value) : value];
      if (!/^(on[A-Z].*|go|pick)$/.test(key) || heeded.has(value)) return [key, value];
      const handler = (...args: unknown[]) => {
        heard.push(`${path}(${args.map(tell).join(", ")})`);
        return value(...args);
      };
      heeded.add(handler);
      return [key, handler];
    });
    return Array.isArray(props) ? entries.map(([, value]) => value) : Object.fromEntries(entries);
  };
  return { heard, listenIn };
});

vi.mock("react/jsx-dev-runtime", async (load) => {
  const { jsxDEV, ...rest } = await load<typeof import("react/jsx-dev-runtime")>();
  const jsxOfSamples: typeof jsxDEV = (type, props, key, isStatic, source, self) => {
    const isSample = typeof type === "function" && source?.fileName?.endsWith(".gallery.tsx");
    return jsxDEV(type, isSample ? listenIn(type.name, props as object) : props, key, isStatic, source, self);
  };
  return { ...rest, jsxDEV: jsxOfSamples };
});

// A link that the program doesn't follow itself is followed by the browser.
globalThis.window?.addEventListener("click", (event) => {
  const link = (event.target as Element).closest("a");
  if (!link || event.defaultPrevented) return;
  event.preventDefault();
  heard.push(`the browser goes to ${link.getAttribute("href")}`);
});
globalThis.window?.addEventListener("submit", () => heard.push("the form is sent"));
globalThis.window?.addEventListener("keydown", ({ defaultPrevented }) => {
  if (defaultPrevented) heard.push("the key is used up");
});

interface Step {
  name: string;
  /** The place of the control among those of the page. */
  place: number;
  use: (control: HTMLElement) => void;
}

const controls = () => [
  ...document.querySelectorAll<HTMLElement>("a, button, input, select, textarea, [role=button], [role=link]"),
];

function nameOf(control: HTMLElement): string {
  const [name = ""] = outline(control);
  return name.includes('"') || !control.textContent ? name : `${name} "${control.textContent}"`;
}

/** Leaves a field, which was entered before. */
function leave(field: HTMLElement): void {
  act(() => {
    field.focus();
    field.blur();
  });
}

/** What can be done to a control. */
function stepFor(control: HTMLElement, place: number): Step {
  if (control instanceof HTMLSelectElement) {
    const { value } = control.options[control.options.length - 1]!;
    return { name: `choose ${value}`, place, use: (field) => type(field as HTMLInputElement, value) };
  }
  const isField = control.matches("textarea, input:not([type=checkbox])");
  if (isField) return { name: "type 15", place, use: (field) => type(field as HTMLInputElement, "15") };
  return {
    name: "press",
    place,
    use: (button) => {
      pointer(button, "mouseover", 0, 0);
      click(button);
      pointer(button, "mouseout", 0, 0);
    },
  };
}

/** Each way begins on a fresh page, and may go on with what its first step has brought out, or with a key. */
function waysOn(steps: Step[], before: Set<HTMLElement>, tried: Set<string>): Step[][] {
  const { name, place } = steps.at(-1)!;
  const keys = name.startsWith("type") ? ["Enter", "Escape"] : [];
  const next = keys.map((key): Step => ({ name: key, place, use: (field) => press(field, key, { ctrlKey: true }) }));
  if (name.startsWith("type")) next.push({ name: "Leave", place, use: leave });
  if (steps.length > 1) return next.map((step) => [...steps, step]);
  const kind = (control: HTMLElement) => control.className + control.textContent;
  for (const [at, control] of controls().entries()) {
    if (before.has(control) || tried.has(kind(control))) continue;
    tried.add(kind(control));
    next.push(stepFor(control, at));
  }
  return next.map((step) => [...steps, step]);
}

/** The lines that are gone (-) and those that are new (+). */
function difference(before: string[], after: string[]): string[] {
  const { gone, come } = compareOutlines(before, after);
  const tell = (sign: string, lines: string[]) =>
    [...Map.groupBy(lines, (line) => line)].map(
      ([line, { length }]) => `  ${sign} ${length > 1 ? `${length} × ` : ""}${line}`,
    );
  return [...tell("-", gone), ...tell("+", come)];
}

const sections = import.meta.glob<{ default: () => ReactNode }>("../*/*.gallery.tsx", { eager: true });

/** After a change that is meant, `npx vitest run design-system/gallery -u` writes it down anew. */
test.each(Object.entries(sections))("%s: each control does what it did", async (path, { default: Section }) => {
  let time = 0;
  const section = () => (
    <LinkNavigatorContext key={time++} value={(address) => void heard.push(`the program goes to ${address}`)}>
      <Section />
    </LinkNavigatorContext>
  );
  const { rerender } = render(section());
  const fresh = outline(document.body);

  const found = new Map<string, number>();
  const tried = new Set<string>();
  const ways = controls().flatMap((control, at) => (control.matches(":disabled") ? [] : [[stepFor(control, at)]]));
  // The browser presses its own buttons. One of each kind will do for the others.
  const ownButtons = new Map(controls().map((control, at) => [control.role === "button" && control.className, at]));
  ownButtons.delete(false);
  for (const place of ownButtons.values()) {
    ways.push([{ name: "press Enter on", place, use: (button) => press(button, "Enter") }]);
  }
  for (const steps of ways) {
    const names: string[] = [];
    let changes: string[] = [];
    let before = new Set<HTMLElement>();
    for (const { name, place, use } of steps) {
      before = new Set(controls());
      const page = names.length === 0 ? fresh : outline(document.body);
      const control = controls()[place]!;
      names.push(/^[A-Z]/.test(name) ? name : `${name}: ${nameOf(control)}`);
      heard.length = 0;
      use(control);
      changes = difference(page, outline(document.body));
    }
    const happened = [...heard.map((call) => `  ${call}`), ...changes];
    ways.push(...waysOn(steps, before, tried));
    if (happened.length > 0) {
      const what = [names.join(", then "), ...happened].join("\n");
      found.set(what, (found.get(what) ?? 0) + 1);
    }
    if (steps.length > 1 || changes.length > 0) rerender(section());
  }

  const widen = setWindowWidth(700);
  const narrow = difference(fresh, outline(document.body));
  widen();
  rerender(<PaperContext value="night">{section()}</PaperContext>);
  const dark = Array.from(document.querySelectorAll("[data-paper=night]"), ({ classList }) => `  ${classList[0]}`);
  const all = [...fresh, "", "in a narrow window", ...narrow, "on night paper", ...new Set(dark)];
  for (const [what, times] of found) all.push(times > 1 ? `${times} × ${what}` : what);
  await expect(`${all.join("\n")}\n`).toMatchFileSnapshot(path.replace(".tsx", ".txt"));
});
