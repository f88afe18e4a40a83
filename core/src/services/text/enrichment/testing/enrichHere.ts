import { vi } from "vitest";
import { enrichmentAnswerer } from "../enrichmentMessages.ts";

/** Has the worker's part done in the test's own thread, as the program does it or otherwise, until globals are unstubbed. */
export function enrichHere(answerer = enrichmentAnswerer): void {
  vi.stubGlobal(
    "Worker",
    class {
      onmessage?: (message: object) => void;
      postMessage = answerer((data) => this.onmessage?.({ data }));
      terminate() {}
    },
  );
}
