// Runs one TypeScript file under the project's own Node: node scripts/run.mjs FILE [ARGUMENTS]
import { spawnSync } from "node:child_process";
import { projectNode, ROOT } from "./lib/node24.mjs";

const [file, ...args] = process.argv.slice(2);
const { status } = spawnSync(projectNode(), [file, ...args], { cwd: ROOT, stdio: "inherit" });
process.exitCode = status ?? 1;
