/*
 * Runs the modules in `rows`, or just those named on the command line, and prints each row with
 * its verdict.
 */
import { readdirSync } from "node:fs";
import { join } from "node:path";
import type { Row } from "./Row.ts";

const wanted = process.argv.slice(2);
const names = readdirSync(join(import.meta.dirname, "rows")).map((file) => file.replace(/\.ts$/, ""));

for (const name of names.filter((it) => wanted.length === 0 || wanted.includes(it))) {
  const { rows }: { rows(): Promise<Row[]> | AsyncIterable<Row> } = await import(`./rows/${name}.ts`);
  // `for await` accepts a finished array as well as an async iterable, whose rows are printed as
  // they come.
  for await (const row of await rows()) console.log(line(row));
}
process.exit();

function line({ name, value, unit, aim, besides }: Row): string {
  const figure = `${value < 10 ? value.toFixed(2) : Math.round(value)} ${unit}`;
  const verdict = aim === undefined ? "" : `${value <= aim ? "✓" : "✗"} aim ${aim} ${unit}`;
  return [name.padEnd(58), figure.padStart(10), verdict.padEnd(16), besides ?? ""].join("  ").trimEnd();
}
