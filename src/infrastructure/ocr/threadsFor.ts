/** More make a single recognition slower again. */
const MOST_THREADS = 4;
/** For the window and the PDF reader. */
const SPARED_THREADS = 2;

/** How many threads each worker's runtime may use. Only an isolated page may have more than one. */
export function threadsFor(workers: number): number {
  if (!globalThis.crossOriginIsolated) return 1;
  const free = (navigator.hardwareConcurrency || 2) - SPARED_THREADS;
  return Math.max(1, Math.min(MOST_THREADS, Math.floor(free / workers)));
}
