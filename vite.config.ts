import { createReadStream, readdirSync, readFileSync } from "node:fs";
import { basename, join } from "node:path";
import react from "@vitejs/plugin-react";
import { defineConfig, type Plugin } from "vite";
import { PDF_FILES_PATH, PDF_FOLDERS } from "./core/src/services/text/import/pdf/pdfFiles.ts";
import { contentType } from "./main/files/contentType.ts";

/** Files that a library loads by itself, taken from its own package so that the versions can't differ. */
const PACKAGE_FOLDERS = Object.values(PDF_FOLDERS).map((folder) => ({
  path: `${PDF_FILES_PATH}/${folder}`,
  folder: join(import.meta.dirname, "node_modules/pdfjs-dist", folder),
}));

function servePackageFolders(): Plugin {
  return {
    name: "serve-package-folders",
    configureServer({ middlewares }) {
      for (const { path, folder } of PACKAGE_FOLDERS) {
        middlewares.use(path, ({ url = "" }, response) => {
          createReadStream(join(folder, basename(url)))
            .on("error", () => response.writeHead(404).end())
            .pipe(response);
        });
      }
      // Built by itself, for it changes seldom.
      middlewares.use("/ocr", ({ url = "" }, response) => {
        const { pathname } = new URL(url, "http://localhost");
        response.setHeader("Content-Type", contentType(pathname));
        createReadStream(join(import.meta.dirname, "dist/ocr", pathname))
          .on("error", () => response.writeHead(404).end())
          .pipe(response);
      });
    },
    generateBundle() {
      for (const { path, folder } of PACKAGE_FOLDERS) {
        for (const name of readdirSync(folder)) {
          this.emitFile({
            type: "asset",
            fileName: `${path.slice(1)}/${name}`,
            source: readFileSync(join(folder, name)),
          });
        }
      }
    },
  };
}

/**
 * The reader's code is loaded before anybody wants it. With this mark a browser also compiles it then, in the background, and
 * not piece by piece while somebody waits for a book. What the start waits for must go without.
 */
function compileReaderAhead(): Plugin {
  return {
    name: "compile-reader-ahead",
    generateBundle: {
      // The mark has to be the first line of all.
      order: "post",
      handler(_, bundle) {
        for (const file of Object.values(bundle)) {
          if (file.type === "chunk" && file.name === "ReaderScreen") {
            file.code = `//# allFunctionsCalledOnLoad\n${file.code}`;
          }
        }
      },
    },
  };
}

interface FontDeclaration {
  value: string;
  cloneAfter(changes: { prop: string; value: string }): void;
}

const fontFaces = {
  postcssPlugin: "font-faces",
  Once(css: { walkDecls(name: string, change: (declaration: FontDeclaration) => void): void }) {
    css.walkDecls("font-display", (display) => {
      // Being files of the program they are there at once: no other face is shown in the meantime.
      display.value = "block";
    });
    css.walkDecls("src", (source) => {
      // Font packages also name files for browsers of another age. Left out, the build is several megabytes smaller.
      source.value = source.value.replace(/,\s*url\([^)]*\.woff\)\s*format\(["']woff["']\)/g, "");
      // Kana and full-width marks stand in equal squares. These files would move them, as is right for narrower ones.
      if (/noto-serif-..-\d+-/.test(source.value)) {
        source.cloneAfter({ prop: "font-feature-settings", value: '"kern" 0' });
      }
    });
  },
};

/** The UI: one page with its workers, served by the shell from `dist`. */
export default defineConfig({
  plugins: [react(), servePackageFolders(), compileReaderAhead()],
  build: {
    target: "chrome130",
    assetsInlineLimit: 2048,
    rolldownOptions: {
      output: {
        // Each file costs a few milliseconds to fetch, and most modules are small.
        codeSplitting: {
          groups: [
            { name: "start", tags: ["$initial"], priority: 1 },
            { name: "shared", minShareCount: 2, maxModuleSize: 100_000, test: (id) => !id.includes("locales") },
          ],
        },
      },
    },
  },
  css: { postcss: { plugins: [fontFaces] } },
  worker: { format: "es" },
});
