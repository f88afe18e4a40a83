import { once } from "node:events";
import { existsSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";
import type { Program } from "../e2e/driver.ts";

/**
 * Starts the program anew and runs a function in its page with nothing attached but this one question: playwright is
 * told of every message between page and main process, which makes each of them take twice as long.
 */
export async function evaluateUnwatched<Result>(program: Program, work: () => Promise<Result>): Promise<Result> {
  await program.kill();
  const portFile = join(program.profile, "browser", "DevToolsActivePort");
  rmSync(portFile, { force: true });
  const running = program.launch();
  try {
    const socket = new WebSocket(await findPage(portFile));
    await once(socket, "open");
    const params = { expression: `(${work})()`, awaitPromise: true, returnByValue: true };
    socket.send(JSON.stringify({ id: 1, method: "Runtime.evaluate", params }));
    const [{ data }] = await once(socket, "message");
    const { result, exceptionDetails } = JSON.parse(data).result;
    if (exceptionDetails) throw new Error(result.description);
    return result.value;
  } finally {
    running.kill();
    await once(running, "exit");
    await program.start();
  }
}

async function findPage(portFile: string): Promise<string> {
  for (;;) {
    await setTimeout(100);
    const [port, path] = existsSync(portFile) ? readFileSync(portFile, "utf8").split("\n") : [];
    if (!path) continue;
    const targets: { type: string; url: string; webSocketDebuggerUrl: string }[] = await (
      await fetch(`http://127.0.0.1:${port}/json`)
    ).json();
    const page = targets.find(({ type, url }) => type === "page" && /^(https|app):/.test(url));
    if (page) return page.webSocketDebuggerUrl;
  }
}
