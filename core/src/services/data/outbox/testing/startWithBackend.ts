import { onTestFinished } from "vitest";
import { retryPause } from "#core/base/http/retryPause.ts";
import { createLogger, setLogger } from "#core/base/logging/clientLogger.ts";
import { type LocalBackend, startLocalBackend } from "../../../../../../local-backend/startLocalBackend.ts";
import { registerOutboxHandlers } from "../../registerOutboxHandlers.ts";
import { installMemoryDatabase, type MemoryDatabase } from "../../sqlite/testing/memoryBridge.ts";

/** An empty database on this computer, and a backend that nobody has an account on. Both end with the test. */
export async function startWithBackend(): Promise<{ memory: MemoryDatabase; backend: LocalBackend }> {
  const quiet = () => {};
  setLogger(createLogger(quiet, quiet));
  retryPause.ms = 1;
  registerOutboxHandlers();
  const memory = installMemoryDatabase();
  const backend = await startLocalBackend({ control: 0 });
  onTestFinished(async () => {
    memory.close();
    await backend.close();
  });
  return { memory, backend };
}
