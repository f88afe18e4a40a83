// Starts the program, installing and building first what has changed: npm start -- [SWITCHES]
import { spawn } from "node:child_process";
import { buildProgram } from "./lib/build.mjs";
import { installPackages } from "./lib/packages.mjs";
import { whenNpmEnds } from "./lib/processes.mjs";
import { programCommand } from "./lib/program.mjs";

installPackages();
try {
  await buildProgram();
} catch (error) {
  console.error(error.message);
  process.exit(1);
}

const { command, args, env } = programCommand(process.argv.slice(2));
// The program ends when the channel closes, however this process ends.
const program = spawn(command, args, { env, stdio: ["inherit", "inherit", "inherit", "ipc"] });
whenNpmEnds(() => program.kill());
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, () => program.kill(signal));
program.on("error", (error) => {
  console.error(error.message);
  process.exit(1);
});
program.on("exit", (code) => process.exit(code ?? 1));
