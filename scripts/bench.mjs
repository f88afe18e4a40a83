// The speed table: npm run bench -- [NAMES OF ROW FILES]
import { spawnSync } from "node:child_process";
import { requireBrowser } from "./lib/browsers.mjs";
import { buildProgram } from "./lib/build.mjs";
import { projectNode, ROOT } from "./lib/node24.mjs";
import { installPackages } from "./lib/packages.mjs";

installPackages();
requireBrowser();
await buildProgram();
const { status } = spawnSync(projectNode(), ["bench/run.ts", ...process.argv.slice(2)], {
  cwd: ROOT,
  stdio: "inherit",
});
process.exit(status ?? 1);
