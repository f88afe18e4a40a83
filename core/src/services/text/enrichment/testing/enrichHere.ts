import { vi } from "vitest";
import { enrichmentAnswerer } from "../enrichmentMessages.ts";

/** Has the worker's part done in the test's own thread, until globals are unstubbed. */
export function enrichHere(): void {
  vi.stubGlobal(
    "Worker",
    class {
      onmessage?: (message: object) => void;
      postMessage = enrichmentAnswerer((data) => this.onmessage?.({ data }));
      terminate() {}
    },
  );
}
