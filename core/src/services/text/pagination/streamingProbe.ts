import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { PageProbe } from "./paginate.ts";
import { StreamingDomProbe } from "./StreamingDomProbe.ts";
import { WorkerProbe } from "./WorkerProbe.ts";

/** Shorter texts are laid out before a worker would have started. */
const MEASURE_WORKER_MIN_CHARS = 210_000;

/** What measures the pages of one layout. Devices for fingers are slower, and may not stutter under one. */
export function streamingProbe(pageElement: HTMLElement, textLength: number): PageProbe {
  const drawn = new StreamingDomProbe(pageElement);
  const isWorkerWorthwhile = textLength > MEASURE_WORKER_MIN_CHARS || matchMedia("(pointer: coarse)").matches;
  clientLogger.info("[streamingProbe] built", {
    choice: isWorkerWorthwhile ? "worker" : "rendered",
    clientHeight: pageElement.clientHeight,
    textAreaHeight: drawn.textAreaHeight,
  });
  return isWorkerWorthwhile ? new WorkerProbe(drawn) : drawn;
}
