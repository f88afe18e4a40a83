import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";

/** How the program's window was last seen, so that the next one opens like it. */
export interface Look {
  place?: [left: number, top: number];
  size?: [width: number, height: number];
  /** The colour behind the page: red, green and blue. */
  ground?: [number, number, number];
}

const fileOf = (profile: string) => join(profile, "last-look.json");

export function lastLook(profile: string): Look {
  try {
    return { ...JSON.parse(readFileSync(fileOf(profile), "utf8")) };
  } catch {
    // There is no file yet, or a damaged one. The window then opens like the first one ever.
    return {};
  }
}

export function rememberLook(profile: string, look: Look): void {
  try {
    writeFileSync(fileOf(profile), JSON.stringify({ ...lastLook(profile), ...look }));
  } catch {
    // The disk may be full. The next window then opens like the first one ever.
  }
}
