/** Whatever can be pressed, typed into or chosen. */
const CONTROLS = [
  "a[href], button, input, select, textarea, [data-word], [data-once]",
  ...["button", "tab", "option", "menuitem", "menuitemradio", "switch", "checkbox", "radio", "slider"].map(
    (role) => `[role=${role}]`,
  ),
].join();

const tidy = (text: string | null | undefined) => (text ?? "").replace(/\s+/g, " ").trim();

const kindOf = (element: Element) => element.getAttribute("role") ?? element.localName;

function nameOf(element: Element): string {
  const ids = element.getAttribute("aria-labelledby")?.split(" ") ?? [];
  const labels = [...ids.map((id) => document.getElementById(id)), ...((element as HTMLInputElement).labels ?? [])];
  const spoken = element.getAttribute("aria-label") ?? labels.map((label) => label?.textContent).join(" ");
  return tidy(spoken || element.textContent || element.getAttribute("placeholder") || element.getAttribute("title"));
}

/** Names a control by what tells it from its neighbours. */
const callOf = (element: Element) => `${kindOf(element)} "${nameOf(element)}"`;

/** Whatever can be used now, by its name. */
export function controlsThere(): Map<string, HTMLElement> {
  const controls = new Map<string, HTMLElement>();
  for (const control of document.querySelectorAll<HTMLElement>(CONTROLS)) {
    if (control.matches("[disabled], [aria-disabled=true], [hidden] *, [aria-hidden=true] *")) continue;
    const call = callOf(control);
    let name = call;
    for (let number = 2; controls.has(name); number += 1) name = `${call} (${number})`;
    controls.set(name, control);
  }
  return controls;
}

/** How many are tried of the controls that each row of a list has, and of the choices among very many. */
const OF_MANY = 2;
const VERY_MANY = 12;

/** The names of these controls, without those that would tell nothing new. */
export function worthATry(controls: readonly [string, HTMLElement][]): string[] {
  const lookOf = ({ localName, className }: HTMLElement) => `${localName} ${className}`;
  const looks = Map.groupBy(controls, ([, control]) => lookOf(control));
  const tried = new Map<string, number>();
  return controls.flatMap(([name, control]) => {
    const { word, testid = "", instance = "" } = control.dataset;
    const look = lookOf(control);
    const kind = looks.get(look)!.length > VERY_MANY ? look : word ? "word" : testid + instance;
    const count = (tried.get(kind) ?? 0) + 1;
    tried.set(kind, count);
    // A control without a kind is always tried.
    return kind && count > OF_MANY ? [] : [name];
  });
}
