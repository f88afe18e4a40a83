// Everything that must hold before a change lands: npm test
import { spawnSync } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { requireBrowser } from "./lib/browsers.mjs";
import { packageScript, projectNode, ROOT } from "./lib/node24.mjs";
import { installPackages } from "./lib/packages.mjs";

installPackages();
requireBrowser();

const reports = mkdtempSync(join(tmpdir(), "corvane-test-"));
let passed = 0;
let failed = 0;

function run(title, args) {
  console.log(`\n── ${title}`);
  return spawnSync(projectNode(), args, { cwd: ROOT, stdio: "inherit" }).status === 0;
}

/** Runs a check, which counts as one test. */
function check(title, args) {
  if (run(title, args)) passed += 1;
  else failed += 1;
}

function tests(title, args) {
  const report = join(reports, `${title.replaceAll(" ", "-")}.json`);
  const ok = run(title, [
    ...[packageScript("vitest"), "run", "--reporter=default", "--reporter=json", `--outputFile.json=${report}`],
    ...args,
  ]);
  let counted = { numPassedTests: 0, numFailedTests: 0 };
  try {
    counted = JSON.parse(readFileSync(report, "utf8"));
  } catch {
    // The run broke off before it could report; its exit code says so below.
  }
  passed += counted.numPassedTests;
  // A file that fails to load, or an error outside every test, fails the run without failing a test.
  failed += Math.max(counted.numFailedTests, ok ? 0 : 1);
}

check("types", [packageScript("typescript", "tsc"), "--noEmit"]);
check("lint", [packageScript("@biomejs/biome", "biome"), "check", "--error-on-warnings", "."]);
check("texts", ["locales/check/checkCatalogs.ts"]);
tests("unit tests", []);
tests("end-to-end tests", ["--config", "e2e/vitest.config.ts"]);

rmSync(reports, { recursive: true, force: true });
console.log(`\n${passed} passed, ${failed} failed`);
process.exitCode = failed === 0 ? 0 : 1;
