import { existsSync } from "node:fs";
import { join } from "node:path";
import { app } from "electron";
import { SOURCE_FOLDER } from "../../programFiles.ts";

/** The folder of the data that turn text into sounds, one for all voices. */
export function espeakDir(): string {
  const dir = join(app.isPackaged ? process.resourcesPath : join(SOURCE_FOLDER, "resources"), "espeak-ng-data");
  if (!existsSync(dir)) throw new Error(`espeak-ng-data not found at ${dir} (run scripts/setup-espeak.sh)`);
  return dir;
}
