// Written for the oldest Node that somebody may have: it says what to do where the other scripts can't even be read.
const { engines } = require("../../package.json");

const needed = parseInt(engines.node.replace(">=", ""), 10);
if (parseInt(process.versions.node, 10) < needed) {
  console.error(`Please install Node ${needed} or later. This is ${process.version}.`);
  process.exit(1);
}
