import { Socket } from "node:net";
import { parseArgs } from "node:util";
import { mendDatabaseIn } from "./database.ts";
import { mailAsLine } from "./mail.ts";
import { startLocalBackend } from "./startLocalBackend.ts";

/**
 * node local-backend/server.ts --data-dir=DIR [--port=N] [--control=N]
 *
 * With `--handed-over=ORIGIN` the process that started it keeps the port and sends each connection through its channel.
 *
 * The first line on the terminal is JSON and says where it listens. Codes and reset links follow as plain text, since
 * there is no mail: whoever starts this shows them and keeps them out of log files.
 */
const { values } = parseArgs({
  options: {
    "data-dir": { type: "string" },
    port: { type: "string" },
    control: { type: "string" },
    "handed-over": { type: "string" },
  },
});
const dataDir = values["data-dir"];
if (!dataDir) throw new Error("--data-dir is missing");

const damage = Promise.withResolvers<void>();
const backend = await startLocalBackend({
  dataDir,
  port: Number(values.port ?? 0),
  control: values.control === undefined ? undefined : Number(values.control),
  handedOver: values["handed-over"],
  onMail: (mail) => console.log(mailAsLine(mail)),
  onDamage: damage.resolve,
});
process.on("message", (_message, connection) => {
  if (connection instanceof Socket) backend.take(connection);
});
console.log(JSON.stringify({ origin: backend.origin, control: backend.control?.address }));

void damage.promise.then(async () => {
  await backend.close();
  mendDatabaseIn(dataDir);
  // The program that started this server starts it again.
  process.exit(1);
});

// The backend lives as long as the program that started it, however that ends.
if (process.connected) {
  process.once("disconnect", stop);
  // Ctrl+C reaches all programs of a terminal, and that program may still have something to send.
  process.on("SIGINT", () => {});
} else {
  process.stdin.once("close", stop).resume();
  process.once("SIGINT", stop);
}
process.once("SIGTERM", stop);

async function stop(): Promise<void> {
  await backend.close();
  process.exit();
}
