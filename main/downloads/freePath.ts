import { existsSync } from "node:fs";
import { join } from "node:path";

/** The first path for a file name that neither a file nor a running download holds: "card.png", "card (1).png", … */
export function freePath(dir: string, name: string, held: ReadonlySet<string> = new Set()): string {
  const dot = name.lastIndexOf(".");
  const stem = dot > 0 ? name.slice(0, dot) : name;
  const ext = name.slice(stem.length);
  let path = join(dir, name);
  for (let count = 1; held.has(path) || existsSync(path); count++) path = join(dir, `${stem} (${count})${ext}`);
  return path;
}
