import { act } from "react";
import { compareOutlines, outline } from "#design/testing/outline.ts";
import { press, type } from "#design/testing/render.ts";
import { controlsThere, worthATry } from "./controls.ts";
import type { WholeProgram } from "./wholeProgram.tsx";

const LONGEST_WAY = 4;
const ESCAPE = "Escape";
const FILL_IN = "the form filled in";

const read = () => outline(document.body);

/**
 * Uses everything that can be used at an address, and whatever comes up then, each from a fresh start, and writes down
 * what it did: what came up, what was sent and stored, and what else there is when it can't be saved.
 */
export async function walkThrough(
  program: WholeProgram,
  address: string,
  { within, elsewhere }: { within: string; elsewhere: string },
) {
  await program.open(address);
  const record = [`# ${address}`, ...read()].map(program.timeless);
  const path = address.split(/[?#]/)[0]!;
  const isHere = () => program.address().split(/[?#]/)[0] === path && document.documentElement.lang === "en";
  const known = new Set(controlsThere().keys());
  const ways = worthATry([...controlsThere()].filter(([, control]) => control.closest(within))).map((name) => [name]);
  ways.push(...formButtons().map((name) => [FILL_IN, name]));

  /** Goes a way up to its last step, and takes that while something is broken or all is well. */
  async function go(way: readonly string[], isBroken: boolean) {
    await program.open(address);
    for (const name of way.slice(0, -1)) await use(program, name);
    await program.takeDone();
    const before = read();
    const controls = new Set(controlsThere().keys());
    Object.assign(program.broken, { disk: isBroken, backend: isBroken });
    const asked = program.asked();
    await use(program, way.at(-1)!);
    const isAsking = program.asked() > asked;
    const done = await program.takeDone();
    const news = worthATry([...controlsThere()].filter(([name]) => !controls.has(name)));
    const changes = [...changesOf(before), ...done.map((what) => `> ${what.replace(/\s+/g, " ")}`)];
    return { isAsking, done, news, changes: changes.map(program.timeless) };
  }

  /** What answers change that come when somebody has gone elsewhere. */
  async function leaveTooEarly(way: readonly string[]): Promise<string[]> {
    await program.open(address);
    for (const name of way.slice(0, -1)) await use(program, name);
    const answers = program.delayAnswers();
    await use(program, way.at(-1)!);
    answers.end();
    await program.goTo(elsewhere);
    await program.rest();
    const before = read();
    answers.answer();
    await program.rest();
    return changesOf(before).map(program.timeless);
  }

  for (const way of ways) {
    const { isAsking, done, news, changes } = await go(way, false);
    record.push("", program.timeless(way.join(" → ")));
    if (program.address() !== address) record.push(`  at ${program.timeless(program.address())}`);
    if (!isHere()) continue;
    record.push(...changes.map((line) => `  ${line}`));
    if (way.length < LONGEST_WAY) {
      const more = news.filter((name) => !known.has(name));
      for (const name of more) known.add(name);
      if (more.length > 0) ways.push([...way, ESCAPE]);
      ways.push(...more.map((name) => [...way, name]));
      ways.push(...formButtons().flatMap((name) => (more.includes(name) ? [[...way, FILL_IN, name]] : [])));
    }
    if (isAsking) {
      const late = await leaveTooEarly(way);
      if (late.length > 0) record.push("  Answered later, elsewhere:", ...late.map((line) => `    ${line}`));
    }
    if (done.length === 0) continue;
    const failed = (await go(way, true)).changes;
    const missing = changes.filter((line) => !failed.includes(line)).map((line) => `    not ${line}`);
    const instead = failed.filter((line) => !changes.includes(line)).map((line) => `    but ${line}`);
    if (missing.length + instead.length > 0) record.push("  When nothing can be saved:", ...missing, ...instead);
  }
  return `${record.join("\n")}\n`;
}

/** What has come up since, and how many lines are gone. */
function changesOf(before: readonly string[]): string[] {
  const { gone, come } = compareOutlines(before, read());
  return [...(gone.length > 0 ? [`- ${gone.length}`] : []), ...come.map((line) => `+ ${line}`)];
}

const FIELDS = "form :is(input:not([type=checkbox], [type=radio], [type=range], [type=file]), textarea)";

/** What sends a form that has something to fill in. */
function formButtons(): string[] {
  return Array.from(controlsThere()).flatMap(([name, control]) =>
    control.matches("form button:not([type=button])") && control.closest("form")!.querySelector("input") ? [name] : [],
  );
}

function fillIn(field: HTMLInputElement): void {
  const typed: Record<string, string> = {
    range: field.max,
    color: "#123456",
    email: "ida@corvane.test",
    password: "Regen77",
  };
  // What is looked for is found: in titles, texts, words and notes.
  const text = field.placeholder.startsWith("Search") ? "er" : `${field.value}Regen`;
  type(field, typed[field.type] ?? text);
}

async function use(program: WholeProgram, name: string): Promise<void> {
  const control = controlsThere().get(name);
  if (name === ESCAPE) press(document.activeElement ?? document.body, "Escape");
  else if (name === FILL_IN) document.querySelectorAll<HTMLInputElement>(FIELDS).forEach(fillIn);
  else if (!control) throw new Error(`${name} is gone: ${[...controlsThere().keys()].join(", ")}`);
  else if (control.matches("input:not([type=checkbox], [type=radio], [type=file]), textarea")) {
    act(() => control.focus());
    fillIn(control as HTMLInputElement);
    press(control, "Enter");
    act(() => control.blur());
  } else {
    act(() => {
      control.focus();
      control.click();
    });
  }
  await program.rest();
}
