/** More make a single recognition slower again. */
const MOST_THREADS = 4;

/** How many threads each worker's runtime may use. Only an isolated page may have more than one. */
export function threadsFor(workers: number): number {
  if (!globalThis.crossOriginIsolated) return 1;
  return Math.max(1, Math.min(MOST_THREADS, Math.floor((navigator.hardwareConcurrency || 2) / workers)));
}
