import { builtinModules } from "node:module";
import { defineConfig } from "vite";

const external = [/^node:/, ...builtinModules, "electron", "better-sqlite3", "sherpa-onnx-node"];

/** The main process (an ES module) or, with `--mode bridge`, the bridge script, which the shell loads as CommonJS. */
export default defineConfig(({ mode }) => {
  const bridge = mode === "bridge";
  return {
    publicDir: false,
    build: {
      outDir: "dist-main",
      target: "node24",
      minify: false,
      ssr: true,
      rollupOptions: {
        input: bridge ? "bridge/bridge.ts" : ["main/main.ts", "main/tts/engine/tts-synth-uproc.ts"],
        external,
        output: { format: bridge ? "cjs" : "es", entryFileNames: bridge ? "[name].cjs" : "[name].js" },
      },
    },
    ssr: { noExternal: true, external: ["electron", "better-sqlite3", "sherpa-onnx-node"] },
  };
});
