/*
 * Runs the server as a child process twice and follows it through its standard output. The first
 * run is given a port that a backend in this process already holds, goes through registration and
 * recovery over HTTP, and ends when its standard input closes. The second run has an IPC channel
 * instead and ends when that is disconnected. Both use the same data folder, which is removed
 * last.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { expect, test } from "vitest";
import { startLocalBackend } from "./startLocalBackend.ts";

test("as a process: says where it listens, shows codes, avoids a taken port and ends with its parent", async () => {
  const dataDir = mkdtempSync(join(tmpdir(), "local-backend-"));
  const neighbour = await startLocalBackend();
  const { port } = new URL(neighbour.origin);
  const server = spawn(
    process.execPath,
    [join(import.meta.dirname, "server.ts"), `--data-dir=${dataDir}`, `--port=${port}`],
    {
      stdio: ["pipe", "pipe", "inherit"],
    },
  );
  // The promise is made before anything can end the process, since `once` would miss an earlier
  // exit.
  const ended = once(server, "exit");
  // One iterator serves the whole run, so each `next()` waits for the next printed line: origin,
  // code, then link.
  const lines = createInterface({ input: server.stdout })[Symbol.asyncIterator]();

  const first = String((await lines.next()).value);
  expect(first).toMatch(/^\{"origin":"http:\/\/127\.0\.0\.1:\d+"\}$/);
  const { origin } = JSON.parse(first);
  expect(origin).not.toBe(neighbour.origin);

  const body = JSON.stringify({ username: "Ida", email: "ida@example.org", password: "Morgen5" });
  const post = (path: string, fields: string) =>
    fetch(`${origin}/api/v1/auth/${path}`, { method: "POST", body: fields });
  const { userId } = await (await post("register", body)).json();
  const code = String((await lines.next()).value);
  expect(code).toMatch(/^Code for ida@example\.org: \d{6}$/);
  await post("register/verify", JSON.stringify({ userId, code: code.slice(-6) }));
  await post("recovery", body);
  // A string given to `toMatch` only has to occur in the line, so the query after the question
  // mark stays open.
  expect((await lines.next()).value).toMatch(
    `Link for ida@example.org to set a new password: ${origin}/reset-password?`,
  );

  server.stdin.end();
  // These are the arguments of the exit event: code 0 and no signal.
  expect(await ended).toEqual([0, null]);
  await neighbour.close();

  // The program starts the server like this: with a channel and without a terminal.
  const args = [join(import.meta.dirname, "server.ts"), `--data-dir=${dataDir}`];
  const child = spawn(process.execPath, args, { stdio: ["ignore", "pipe", "inherit", "ipc"] });
  const childEnded = once(child, "exit");
  // The server sets its disconnect handler in the same synchronous stretch that prints this line,
  // so the channel may be closed from here on.
  await once(child.stdout!, "data");
  child.disconnect();
  expect(await childEnded).toEqual([0, null]);
  rmSync(dataDir, { recursive: true });
});
