/**
 * Runs a program written for Electron in an installed Chromium: node shell/run.ts [SWITCHES] FOLDER [ARGUMENTS]
 * FOLDER holds the program's `package.json`, SHELL_BROWSER names the browser.
 */
import { readFileSync } from "node:fs";
import { enableCompileCache, registerHooks } from "node:module";
import { join, resolve } from "node:path";
import { pathToFileURL } from "node:url";
import { setFlagsFromString } from "node:v8";

// This turns off compiling in other threads. `process.exit` waits for such a thread, which may itself wait for a
// garbage collection by this one: a second start, which ends while much is being compiled, would sometimes hang.
setFlagsFromString("--no-concurrent-sparkplug");

enableCompileCache(join(import.meta.dirname, "..", "node_modules", ".cache", "shell"));

const shellUrl = new URL("electron.ts", import.meta.url).href;
registerHooks({
  resolve: (specifier, context, next) =>
    specifier === "electron" ? { url: shellUrl, shortCircuit: true } : next(specifier, context),
});

const [node = "", , ...given] = process.argv;
const folder = given.find((argument) => !argument.startsWith("--")) ?? ".";
const appPath = resolve(folder);
process.argv = [node, appPath, ...given.filter((argument) => argument !== folder)];

const { app } = await import("./app.ts");
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, () => app.quit());
// The program ends with the process that started it, if there is a channel to that.
process.on("disconnect", () => app.quit());
process.channel?.unref();

const manifest = JSON.parse(readFileSync(join(appPath, "package.json"), "utf8"));
app.describe(manifest);
try {
  await import(pathToFileURL(join(appPath, manifest.main)).href);
} catch (error) {
  console.error(error);
  process.exit(1);
}
// As in Electron, a fault in one listener doesn't end a program that has started.
if (process.listenerCount("uncaughtException") === 0) {
  process.on("uncaughtException", (error) => console.error("Uncaught in the main process:", error));
}
app.becomeReady();
