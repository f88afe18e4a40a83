import { clientLogger } from "#core/base/logging/clientLogger.ts";

/** Takes a key from the clipboard. `tag` begins the log line of a failure, after which nothing has changed. */
export async function pasteInto(take: (key: string) => void, tag: string): Promise<void> {
  try {
    take((await navigator.clipboard.readText()).trim());
  } catch (error) {
    clientLogger.report.warn(`[${tag}] clipboard read failed`, error);
  }
}
