import { builtinModules } from "node:module";
import { defineConfig } from "vite";

const external = [/^node:/, ...builtinModules, "electron", "better-sqlite3"];

/** The main process (an ES module) or, with `--mode bridge`, the bridge script, which the shell loads as CommonJS. */
export default defineConfig(({ mode }) => ({
  publicDir: false,
  build: {
    outDir: "dist-main",
    // Both builds share the folder.
    emptyOutDir: false,
    target: "node24",
    minify: false,
    ssr: true,
    rollupOptions:
      mode === "bridge"
        ? { input: { bridge: "bridge/bridge.ts" }, external, output: { format: "cjs", entryFileNames: "[name].cjs" } }
        : { input: { main: "main/main.ts" }, external, output: { format: "es", entryFileNames: "[name].js" } },
  },
  ssr: { noExternal: true, external: ["electron", "better-sqlite3"] },
}));
