/** The elements that are named in an outline. Everything else is told by its texts and states alone. */
const NAMED = /^(a|button|h\d|img|input|mark|option|select|textarea)$/;
/** The attributes that an outline leaves out: names and the like, which are no state that anybody meets. */
const UNTOLD = /^(class|id|for|src|style|value|checked|data-testid|data-instance|aria-(controls|hidden))$/;
const LONGEST = 160;

const cut = (text: string) => (text.length > LONGEST ? `${text.slice(0, LONGEST)}…` : text);

const bracket = (states: string[], open: string, close: string) =>
  states.length > 0 ? [open + cut(states.toSorted().join(", ")) + close] : [];

/** The texts of the elements whose ids are given. */
const textOf = (ids: string) =>
  ids
    .split(" ")
    .map((id) => document.getElementById(id)?.textContent)
    .join(" ");

function headOf(element: HTMLElement): string {
  const [said, shown]: [string[], string[]] = [[], []];
  for (const { name, value } of element.attributes) {
    if (UNTOLD.test(name) || (name === "type" && /^(button|text)$/.test(value))) continue;
    const meant = /^aria-(labelled|described)by$/.test(name) ? textOf(value) : value;
    const told = meant === "" || meant === "true" ? "" : `=${cut(meant)}`;
    (name.startsWith("data-") ? shown : said).push(name.replace(/^(data|aria)-/, "") + told);
  }
  for (const [, name, value] of element.style?.cssText.matchAll(/--([\w-]+): ([^;]+)/g) ?? []) {
    shown.push(`${name}: ${cut(value!.replace(/url\("#icon-(.*?)"\)/, "$1"))}`);
  }
  if (element instanceof HTMLInputElement && element.type === "checkbox") said.push(element.checked ? "on" : "off");
  else if (element.matches("input, textarea, select")) said.push(`value=${cut((element as HTMLInputElement).value)}`);
  const name = NAMED.test(element.localName) ? [element.localName] : [];
  return [...name, ...bracket(said, "(", ")"), ...bracket(shown, "[", "]")].join(" ");
}

/** What the element holds: texts, and the lines of parts that have a head of their own. */
function partsOf(element: Element): (string | string[])[] {
  const parts: (string | string[])[] = [];
  const within = [...element.childNodes].flatMap((child) => {
    if (child instanceof Text) return child.data.trim() || [];
    return child instanceof HTMLElement ? partsOf(child) : [];
  });
  for (const part of within) {
    const last = parts.at(-1);
    if (typeof part === "string" && typeof last === "string") parts[parts.length - 1] = `${last} ${part}`;
    else parts.push(part);
  }
  const head = headOf(element as HTMLElement);
  if (head === "") return parts;
  const ownText = typeof parts[0] === "string" ? ` ${JSON.stringify(cut(parts.shift() as string))}` : "";
  return [[head + ownText, ...linesOf(parts).map((line) => `  ${line}`)]];
}

const linesOf = (parts: (string | string[])[]) =>
  parts.flatMap((part) => (typeof part === "string" ? JSON.stringify(cut(part)) : part));

/**
 * What an element says and shows: its texts, in round brackets the states that are read out, and in square ones those
 * that the style sheet goes by.
 */
export function outline(element: Element): string[] {
  return linesOf(partsOf(element));
}

/** The lines that are gone and those that have come, each as many times as it has. */
export function compareOutlines(before: readonly string[], after: readonly string[]) {
  const gone = before.map((line) => line.trim());
  const come: string[] = [];
  for (const line of after) {
    const at = gone.indexOf(line.trim());
    if (at < 0) come.push(line.trim());
    else gone.splice(at, 1);
  }
  return { gone, come };
}
