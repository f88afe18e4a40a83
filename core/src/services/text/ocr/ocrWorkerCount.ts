const MOST_WORKERS = 6;
/** For the window and the PDF reader. */
const SPARED_THREADS = 2;
const SMALL_MEMORY_GB = 4;
/** Each takes 300 MB. */
const FEW_WORKERS = 2;

/** How many pages of a document are read at once. Where each worker may have several threads, few are as quick as many. */
export function ocrWorkerCount(): number {
  const { hardwareConcurrency, deviceMemory } = navigator as Navigator & { deviceMemory?: number };
  const workers = Math.max(1, Math.min(MOST_WORKERS, (hardwareConcurrency || 2) - SPARED_THREADS));
  const isSmall = deviceMemory !== undefined && deviceMemory <= SMALL_MEMORY_GB;
  return isSmall || globalThis.crossOriginIsolated ? Math.min(FEW_WORKERS, workers) : workers;
}
