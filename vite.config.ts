import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";

/** The UI: one page with its workers, served by the shell from `dist`. */
export default defineConfig({
  plugins: [react()],
  build: { outDir: "dist", target: "chrome130", sourcemap: false, assetsInlineLimit: 2048 },
  worker: { format: "es" },
});
