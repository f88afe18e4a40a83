import { spawn } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { setTimeout } from "node:timers/promises";
import { packageScript, projectNode, ROOT } from "./node24.mjs";
import { isRunning } from "./processes.mjs";

const STAMPS = join(ROOT, ".cache", "build");
const LOCK = join(ROOT, ".cache", "build.lock");
/** How long files of earlier builds are kept, since a program that runs from them may still load some. */
const KEEP_OLD_FILES_MS = 60 * 60 * 1000;

const SHARED = [
  "scripts/lib/build.mjs",
  "package.json",
  "package-lock.json",
  "tsconfig.json",
  "core",
  "locales",
  "bridge",
];

const viteBuild = (...args) => [
  packageScript("vite"),
  "build",
  "--logLevel",
  "warn",
  "--emptyOutDir",
  "false",
  ...args,
];

const PARTS = [
  {
    name: "ui",
    sources: ["vite.config.ts", "index.html", "public", "src", "screens", "design-system", "workers", ...SHARED],
    result: "dist/index.html",
    command: () => viteBuild(),
  },
  {
    name: "main",
    sources: ["vite.main.config.ts", "main", ...SHARED],
    result: "dist-main/main.js",
    command: () => viteBuild("--config", "vite.main.config.ts"),
  },
  {
    name: "bridge",
    sources: ["vite.main.config.ts", ...SHARED],
    result: "dist-main/bridge.cjs",
    command: () => viteBuild("--config", "vite.main.config.ts", "--mode", "bridge"),
  },
  {
    name: "speech data",
    sources: ["scripts/lib/unpackEspeakData.mjs", "node_modules/@echogarden/espeak-ng-emscripten/package.json"],
    result: "resources/espeak-ng-data/phontab",
    command: () => [join(ROOT, "scripts", "lib", "unpackEspeakData.mjs")],
  },
  {
    name: "text recognition",
    sources: [
      "scripts/lib/buildOcrPack.ts",
      "src/infrastructure/ocr",
      "core/src/services/text/ocr",
      "package-lock.json",
      process.env.CORVANE_OCR_MODELS,
    ],
    result: "dist/ocr",
    command: () => [join(ROOT, "scripts", "lib", "buildOcrPack.ts")],
  },
];

/** Builds what has changed since it was last built. Throws when a build fails. */
export async function buildProgram() {
  if (changedParts().length === 0) return;
  await lockBuilding();
  try {
    // Another process may just have built the same.
    const parts = changedParts();
    if (parts.length > 0) console.log(`Building ${parts.map(({ name }) => name).join(", ")} …`);
    await Promise.all(parts.map(build));
  } finally {
    rmSync(LOCK, { force: true });
  }
}

function changedParts() {
  const looked = new Map();
  return PARTS.map((part) => ({ ...part, stamp: stampOf(part.sources, looked) })).filter(({ name, result, stamp }) => {
    const path = join(STAMPS, name);
    return !existsSync(join(ROOT, result)) || !existsSync(path) || readFileSync(path, "utf8") !== stamp;
  });
}

/** The state of a part's sources. `looked` keeps what was read for other parts, so that no source is read twice. */
function stampOf(sources, looked) {
  const hash = createHash("sha256");
  for (const source of sources.filter(Boolean)) {
    if (!looked.has(source)) looked.set(source, filesOf(resolve(ROOT, source)));
    hash.update(looked.get(source));
  }
  return hash.digest("hex");
}

/** The names, sizes and times of all files: quick to read, and they change with each edit. */
function filesOf(path) {
  const stat = statSync(path, { throwIfNoEntry: false });
  if (!stat?.isDirectory()) return stat ? `${path} ${stat.size} ${stat.mtimeMs}\n` : "";
  const names = readdirSync(path).filter((name) => !/\.test\.tsx?$/.test(name));
  return names
    .sort()
    .map((name) => filesOf(join(path, name)))
    .join("");
}

async function build({ name, command, result, stamp }) {
  const output = [];
  // Tests build too, with a NODE_ENV of their own, which would bring in the slow development form of libraries.
  const env = { ...process.env, NODE_ENV: "production" };
  const child = spawn(projectNode(), command(), { cwd: ROOT, env, stdio: ["ignore", "pipe", "pipe"] });
  child.stdout.on("data", (chunk) => output.push(chunk));
  child.stderr.on("data", (chunk) => output.push(chunk));
  const code = await new Promise((resolve, reject) => child.once("error", reject).once("close", resolve));
  if (code !== 0) throw new Error(`The build of "${name}" failed:\n${Buffer.concat(output)}`);
  removeOldFiles(join(ROOT, result, "..", "assets"));
  mkdirSync(STAMPS, { recursive: true });
  writeFileSync(join(STAMPS, name), stamp);
}

function removeOldFiles(folder) {
  if (!existsSync(folder)) return;
  for (const name of readdirSync(folder)) {
    const path = join(folder, name);
    if (Date.now() - statSync(path).mtimeMs > KEEP_OLD_FILES_MS) rmSync(path, { recursive: true });
  }
}

/**
 * Makes sure that only one build runs at a time, since several tests may start at once. The lock names its holder, who
 * may have been killed.
 */
async function lockBuilding() {
  mkdirSync(join(LOCK, ".."), { recursive: true });
  for (;;) {
    try {
      writeFileSync(LOCK, `${process.pid}`, { flag: "wx" });
      return;
    } catch (error) {
      if (error.code !== "EEXIST") throw error;
    }
    const holder = lockHolder();
    if (holder && !isRunning(holder)) rmSync(LOCK, { force: true });
    else await setTimeout(100);
  }
}

function lockHolder() {
  try {
    return Number(readFileSync(LOCK, "utf8"));
  } catch {
    return 0;
  }
}
