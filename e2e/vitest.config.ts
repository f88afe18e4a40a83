import { join } from "node:path";
import { defineConfig } from "vitest/config";
import { longestFirst } from "../scripts/lib/longestFirst.ts";

/** Each test file starts the real program, on a profile of its own. */
export default defineConfig({
  cacheDir: join(import.meta.dirname, "..", ".cache", "e2e"),
  test: {
    root: import.meta.dirname,
    include: ["**/*.e2e.ts"],
    globalSetup: "buildFirst.ts",
    // Only a test that fails ever waits so long: on a busy machine everything takes its time.
    testTimeout: 600_000,
    hookTimeout: 300_000,
    maxWorkers: 4,
    sequence: { sequencer: longestFirst("/pagination.", "/screens.", "/tour.") },
    expect: { poll: { timeout: 120_000 } },
  },
});
