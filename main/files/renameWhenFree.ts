import { rename } from "node:fs/promises";
import { setTimeout as sleep } from "node:timers/promises";

const PATIENCE_MS = 5000;
const RETRY_MS = 50;
const HELD = ["EPERM", "EACCES", "EBUSY"];

/** Renames a file that was just written. On Windows this has to wait while a virus scanner looks at the file. */
export async function renameWhenFree(from: string, to: string): Promise<void> {
  const patienceEnds = performance.now() + PATIENCE_MS;
  for (;;) {
    try {
      return await rename(from, to);
    } catch (error) {
      const isHeld = process.platform === "win32" && HELD.includes((error as NodeJS.ErrnoException).code ?? "");
      if (!isHeld || performance.now() > patienceEnds) throw error;
    }
    await sleep(RETRY_MS);
  }
}
