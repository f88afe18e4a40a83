const MOST_WORKERS = 6;
/** So many threads are left to the window and the PDF reader. */
const SPARED_THREADS = 2;
const SMALL_MEMORY_GB = 4;
/** So many work where there is little memory, as each takes 130 MB. */
const FEW_WORKERS = 2;

/** How many lines of a document are read at once. */
export function ocrWorkerCount(): number {
  const { hardwareConcurrency, deviceMemory } = navigator as Navigator & { deviceMemory?: number };
  const workers = Math.max(1, Math.min(MOST_WORKERS, (hardwareConcurrency || 2) - SPARED_THREADS));
  const isSmall = deviceMemory !== undefined && deviceMemory <= SMALL_MEMORY_GB;
  return isSmall ? Math.min(FEW_WORKERS, workers) : workers;
}
