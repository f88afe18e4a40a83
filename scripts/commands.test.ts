import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { cpSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";

/**
 * A stand-in for the build tools and checks. It notes that it was called and makes the expected files, or fails if the
 * file `fails` names it.
 */
const TOOL = `
import { appendFileSync, readFileSync, writeFileSync } from "node:fs";
const [tool, ...args] = [process.argv[1].match(/([^/]+)\\/tool/)[1], ...process.argv.slice(2)];
const asked = tool === "vite" ? (args.includes("bridge") ? "bridge" : args.includes("--config") ? "main" : "ui") : tool;
appendFileSync("asked", asked + "\\n");
const results = { ui: "dist/index.html", main: "dist-main/main.js", bridge: "dist-main/bridge.cjs" };
if (readFileSync("fails", "utf8") === asked) {
  console.log(asked + " found a fault");
  process.exit(1);
}
if (results[asked]) writeFileSync(results[asked], "");
const report = args.find((arg) => arg.startsWith("--outputFile.json="));
if (report) writeFileSync(report.split("=")[1], '{ "numPassedTests": 7, "numFailedTests": 0 }');
`;

let root: string;
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "project-"));
  for (const path of ["scripts", "shell/browser"])
    cpSync(join(import.meta.dirname, "..", path), join(root, path), { recursive: true });
  for (const name of ["vite", "vitest", "typescript", "@biomejs/biome"]) {
    const bin = Object.fromEntries(["vite", "vitest", "tsc", "biome"].map((command) => [command, "tool.mjs"]));
    write(`node_modules/${name}/package.json`, JSON.stringify({ name, bin }));
    write(`node_modules/${name}/tool.mjs`, TOOL);
  }
  const installed = JSON.stringify({ packages: { "node_modules/a": { version: "1.0.0" } } });
  write("package.json", "{}");
  write("package-lock.json", installed);
  write("node_modules/.package-lock.json", installed);
  write("fails", "");
  write("locales/check/checkCatalogs.ts", "");
  write("scripts/lib/unpackEspeakData.mjs", 'console.log("data")');
  write("scripts/lib/buildOcrPack.ts", 'console.log("pack")');
  for (const result of ["resources/espeak-ng-data/phontab", "dist/ocr/manifest.json", "dist-main/tts.js"])
    write(result, "");
  write("bin/npm", `#!/bin/sh\necho "npm $1" >> asked\nexit 1\n`);
});
afterEach(() => rmSync(root, { recursive: true }));

function write(path: string, text: string): void {
  mkdirSync(dirname(join(root, path)), { recursive: true });
  writeFileSync(join(root, path), text, { mode: 0o755 });
}

/** Runs a script of the project, and gives how it ended and which tools it asked. */
function run(...args: string[]) {
  rmSync(join(root, "asked"), { force: true });
  const env = { ...process.env, PATH: `${join(root, "bin")}:${process.env.PATH}`, CORVANE_BROWSER: process.execPath };
  const { status, stdout, stderr } = spawnSync(process.execPath, args, { cwd: root, env, encoding: "utf8" });
  const asked = existsSync(join(root, "asked")) ? readFileSync(join(root, "asked"), "utf8").trim().split("\n") : [];
  return { status, said: stdout + stderr, asked: asked.sort() };
}

const build = () =>
  run("--input-type=module", "--eval", 'await (await import("./scripts/lib/build.mjs")).buildProgram()');

test.skipIf(process.platform === "win32")("a start builds what has changed, and again what couldn't be built", () => {
  expect(build()).toMatchObject({ status: 0, asked: ["bridge", "main", "ui"] });
  expect(build().asked).toEqual([]);
  write("screens/Reader.tsx", "");
  expect(build().asked).toEqual(["ui"]);
  write("screens/Reader.test.tsx", "");
  expect(build().asked).toEqual([]);
  rmSync(join(root, "dist/index.html"));
  expect(build().asked).toEqual(["ui"]);
  write("main/main.ts", "a slip");
  write("fails", "main");
  const { status, said } = build();
  expect([status, said]).toEqual([1, expect.stringContaining("main found a fault")]);
  write("fails", "");
  // The lock is left from a build that was killed.
  write(".cache/build.lock", "999999999");
  expect(build().asked).toEqual(["main"]);
});

test.skipIf(process.platform === "win32")(
  "a start hands its switches on, and each command first installs what the lock file names",
  () => {
    const lock = (version: string, more = {}) =>
      write(
        "package-lock.json",
        JSON.stringify({ packages: { "": { version: "1.0.0" }, "node_modules/a": { version }, ...more } }),
      );
    lock("1.0.0", { "node_modules/for-another-system": { version: "1.0.0", optional: true } });
    write("shell/run.ts", "console.log(...process.argv.slice(3), process.env.SHELL_BROWSER);");
    expect(build().status).toBe(0);
    expect(run("scripts/start.mjs", "--headless")).toMatchObject({
      status: 0,
      said: `--headless ${process.execPath}\n`,
      asked: [],
    });
    lock("1.0.1");
    for (const command of ["start", "dev", "test", "bench"]) {
      expect(run(`scripts/${command}.mjs`)).toMatchObject({ status: 1, asked: ["npm ci"] });
    }
  },
);

test.skipIf(process.platform === "win32")(
  "packages are installed anew when those of this computer are missing, under a newer Node if need be",
  () => {
    // Where an old npm was at work, or on another system.
    const native = { version: "1.0.0", optional: true, os: [process.platform], cpu: [process.arch] };
    const installed = { "node_modules/a": { version: "1.0.0" } };
    const lock = JSON.stringify({ packages: { ...installed, "node_modules/native": native } });
    write("package-lock.json", lock);
    write("bin/npm", '#!/bin/sh\necho "npm $1" >> asked\n');
    expect(run("scripts/start.mjs")).toMatchObject({
      status: 1,
      asked: ["npm ci", "npm ci"],
      said: expect.stringContaining("Please install a newer Node"),
    });
    write("bin/npm", '#!/bin/sh\necho "npm $1" >> asked\ncp package-lock.json node_modules/.package-lock.json\n');
    write("shell/run.ts", "");
    expect(run("scripts/start.mjs")).toMatchObject({ status: 0, asked: ["bridge", "main", "npm ci", "ui"] });
  },
);

test.skipIf(process.platform === "win32").each([
  ["", 0, "17 passed, 0 failed"],
  ["biome", 1, "16 passed, 1 failed"],
  // The run fails without a failed test, as when a file can't be loaded.
  ["vitest", 1, "3 passed, 2 failed"],
])("the whole run tells of a fault that %s finds", (tool, status, summary) => {
  write("fails", tool);
  const ended = run("scripts/test.mjs");
  expect([ended.status, ended.said.trim().split("\n").at(-1)]).toEqual([status, summary]);
});

test.skipIf(process.platform === "win32")("a command ends as its program does, and takes it along", async () => {
  write(
    "program.mjs",
    'process.on("SIGTERM", () => process.exit(7)); setInterval(() => {}, 1000); console.log("runs");',
  );
  write(
    "start.mjs",
    'import { runInPlace } from "./scripts/lib/processes.mjs";\nrunInPlace({ command: process.execPath, args: ["program.mjs"] });',
  );
  const command = spawn(process.execPath, ["start.mjs"], { cwd: root, stdio: ["ignore", "pipe", "inherit"] });
  await once(command.stdout, "data");
  command.kill();
  expect(await once(command, "exit")).toEqual([7, null]);
  write("fails.mjs", "process.exit(3)");
  expect(run("scripts/run.mjs", "fails.mjs").status).toBe(3);
});
