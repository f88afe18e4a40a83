import { defineConfig } from "vitest/config";
import { longestFirst } from "./scripts/lib/longestFirst.ts";

/** Unit tests lie beside their modules. A test that needs a document names its environment in its first line. */
export default defineConfig({
  test: {
    include: ["**/*.test.{ts,tsx}"],
    exclude: ["node_modules/**", "dist/**", "dist-main/**", "e2e/**"],
    sequence: { sequencer: longestFirst("/src/walk/", "/data/", "/gallery/") },
    // On a busy machine everything takes its time. How fast things are is measured by the bench.
    testTimeout: 300_000,
    hookTimeout: 300_000,
    expect: { poll: { timeout: 30_000 } },
    // What passes needs no words.
    silent: "passed-only",
  },
});
