import { readFileSync } from "node:fs";
import type { UnwatchedPage } from "./UnwatchedPage.ts";

/** Measures the memory that the page's process has for itself, in megabytes. Only Linux tells. */
export async function watchMemory(page: UnwatchedPage) {
  const pid = await page.processId();
  const now = () => {
    if (process.platform !== "linux") return Number.NaN;
    return Number(/^RssAnon:\s+(\d+)/m.exec(readFileSync(`/proc/${pid}/status`, "utf8"))?.[1]) / 1024;
  };
  let peak = now();
  const timer = setInterval(() => {
    peak = Math.max(peak, now());
  }, 20);
  const stop = () => {
    clearInterval(timer);
    return peak;
  };
  return { now, stop };
}
