// The program with the UI from a development server, reloaded as its files change: npm run dev -- [SWITCHES]
import { join } from "node:path";
import { projectNode, ROOT } from "./lib/node24.mjs";
import { installPackages } from "./lib/packages.mjs";
import { runInPlace } from "./lib/processes.mjs";

installPackages();
runInPlace({ command: projectNode(), args: [join(ROOT, "scripts/lib/develop.ts"), ...process.argv.slice(2)] });
