// Starts the program, installing and building first what has changed: npm start -- [SWITCHES]
import { buildProgram } from "./lib/build.mjs";
import { installPackages } from "./lib/packages.mjs";
import { runInPlace } from "./lib/processes.mjs";
import { programCommand } from "./lib/program.mjs";

installPackages();
try {
  await buildProgram();
} catch (error) {
  console.error(error.message);
  process.exit(1);
}
runInPlace(programCommand(process.argv.slice(2)));
