/*
 * Reads the switches of this process into one map, which the program can add to and from which the
 * browser's are taken.
 */
import type { CommandLine } from "electron";

const switches = new Map<string, string>();

for (const argument of process.argv.slice(2)) {
  // Only the first "=" divides: "--a=b=c" gives "a" and "b=c". Other arguments leave the name
  // undefined.
  const [, name, value = ""] = /^--([^=]+)(?:=(.*))?$/s.exec(argument) ?? [];
  if (name) switches.set(name, value);
}

export const commandLine: Pick<CommandLine, "appendSwitch" | "hasSwitch" | "getSwitchValue"> = {
  appendSwitch(name, value = "") {
    switches.set(name, value);
  },
  hasSwitch: (name) => switches.has(name),
  getSwitchValue: (name) => switches.get(name) ?? "",
};

/** The switches that the program and its user set for the browser. */
export function browserSwitches(): string[] {
  // The launcher sets these two itself.
  return [...switches]
    .filter(([name]) => name !== "user-data-dir" && name !== "headless")
    .map(([name, value]) => (value ? `--${name}=${value}` : `--${name}`));
}
