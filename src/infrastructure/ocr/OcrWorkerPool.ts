import { OcrWorkerClient } from "./OcrWorkerClient.ts";
import { sessionPool } from "./sessionPool.ts";
import type { OcrRequest } from "./workerMessages.ts";

/** Workers with the same model. Each does one thing at a time, and the first as soon as it has opened the model. */
export class OcrWorkerPool {
  readonly request: OcrWorkerClient["request"];
  /** Settles when all workers are ready. */
  readonly opened: () => Promise<unknown>;
  readonly #workers: OcrWorkerClient[];

  constructor(scriptUrl: string, count: number, open: OcrRequest) {
    this.#workers = Array.from({ length: count }, () => new OcrWorkerClient(scriptUrl));
    const opened = new Map(this.#workers.map((worker) => [worker, worker.request(open)]));
    this.request = sessionPool(this.#workers, async (worker, ...request) => {
      await opened.get(worker);
      return worker.request(...request);
    });
    this.opened = () => Promise.all(opened.values());
    // A failure is told to whoever makes a request, so it needn't be handled here.
    for (const opening of opened.values()) opening.catch(() => {});
  }

  terminate(): void {
    for (const worker of this.#workers) worker.terminate();
  }
}
