// The program with the UI from a development server, reloaded as its files change: npm run dev -- [SWITCHES]
import { spawnSync } from "node:child_process";
import { projectNode, ROOT } from "./lib/node24.mjs";
import { installPackages } from "./lib/packages.mjs";

installPackages();
const { status } = spawnSync(projectNode(), ["scripts/lib/develop.ts", ...process.argv.slice(2)], {
  cwd: ROOT,
  stdio: "inherit",
});
process.exit(status ?? 1);
