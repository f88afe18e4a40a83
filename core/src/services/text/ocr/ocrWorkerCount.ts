const MOST_WORKERS = 6;
/** For the window and the PDF reader. */
const SPARED_THREADS = 2;
const SMALL_MEMORY_GB = 4;
const WORKERS_IN_SMALL_MEMORY = 2;

/** How many pages of a document are read at once. */
export function ocrWorkerCount(): number {
  const { hardwareConcurrency, deviceMemory } = navigator as Navigator & { deviceMemory?: number };
  const workers = Math.max(1, Math.min(MOST_WORKERS, (hardwareConcurrency || 2) - SPARED_THREADS));
  return deviceMemory && deviceMemory <= SMALL_MEMORY_GB ? Math.min(WORKERS_IN_SMALL_MEMORY, workers) : workers;
}
