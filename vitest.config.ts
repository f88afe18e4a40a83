import { defineConfig } from "vitest/config";

/** Unit tests lie beside their modules. A test that needs a document names its environment in its first line. */
export default defineConfig({
  test: {
    include: ["**/*.test.{ts,tsx}"],
    exclude: ["node_modules/**", "dist/**", "dist-main/**", "e2e/**"],
    environment: "node",
    // What passes needs no words.
    silent: "passed-only",
  },
});
