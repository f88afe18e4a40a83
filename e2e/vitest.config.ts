import { join } from "node:path";
import { defineConfig } from "vitest/config";

/** Each test file starts the real program, on a profile of its own. */
export default defineConfig({
  cacheDir: join(import.meta.dirname, "..", ".cache", "e2e"),
  test: {
    root: import.meta.dirname,
    include: ["**/*.e2e.ts"],
    globalSetup: "buildFirst.ts",
    testTimeout: 180_000,
    hookTimeout: 60_000,
    maxWorkers: 3,
    expect: { poll: { timeout: 30_000 } },
  },
});
