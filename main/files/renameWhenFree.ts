import { rename } from "node:fs/promises";
import { setTimeout as sleep } from "node:timers/promises";

const PATIENCE_MS = 5000;
const RETRY_MS = 50;
const HELD = ["EPERM", "EACCES", "EBUSY"];

/** On Windows a virus scanner may look at a file that was just written, which can't be renamed meanwhile. */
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
