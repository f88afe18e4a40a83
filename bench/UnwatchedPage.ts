import { once } from "node:events";
import { existsSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { Readable, Writable } from "node:stream";
import { setTimeout } from "node:timers/promises";
import type { Program } from "../e2e/driver.ts";
import { DevTools, type Protocol } from "../shell/browser/DevTools.ts";

type Commands = Protocol.CommandParameters;
type Results = Protocol.CommandReturnValues;

/**
 * The program's page with nothing attached that listens: playwright is told of every message between page and main
 * process, which makes each of them take twice as long, and holds each new worker back until it has looked at it.
 */
export class UnwatchedPage {
  readonly #devTools: DevTools;
  readonly #sessionId: string;
  /** When the program was launched, in milliseconds since 1970. */
  readonly launchedAt: number;

  private constructor(devTools: DevTools, sessionId: string, launchedAt: number) {
    this.#devTools = devTools;
    this.launchedAt = launchedAt;
    this.#sessionId = sessionId;
  }

  /** Starts the program anew for as long as `work` takes. */
  static async during<Result>(program: Program, work: (page: UnwatchedPage) => Promise<Result>): Promise<Result> {
    await program.quit();
    const portFile = join(program.profile, "browser", "DevToolsActivePort");
    rmSync(portFile, { force: true });
    const launchedAt = Date.now();
    const running = program.launch();
    try {
      const devTools = await connect(portFile);
      const targetId = await findPage(devTools);
      const { sessionId } = await devTools.send("Target.attachToTarget", { targetId, flatten: true });
      return await work(new UnwatchedPage(devTools, sessionId, launchedAt));
    } finally {
      running.kill();
      await once(running, "exit");
      await program.start();
    }
  }

  send<M extends keyof Commands & keyof Results>(method: M, params?: Commands[M]): Promise<Results[M]> {
    return this.#devTools.send(method, params, this.#sessionId);
  }

  /** Runs a function in the page, where it knows nothing but its arguments and the page. */
  async evaluate<Args extends unknown[], Result>(
    work: string | ((...args: Args) => Promise<Result> | Result),
    ...args: Args
  ): Promise<Result> {
    const expression = typeof work === "string" ? work : `(${work})(...${JSON.stringify(args)})`;
    const options = { expression, awaitPromise: true, returnByValue: true };
    const { result, exceptionDetails } = await this.send("Runtime.evaluate", options);
    if (exceptionDetails) throw new Error(result.description);
    return result.value;
  }

  /** Presses the element with this test id as soon as it is there. */
  click(testId: string): Promise<void> {
    return this.evaluate(async (testId) => {
      const find = () => document.querySelector<HTMLElement>(`[data-testid="${testId}"]`);
      while (!find()) await new Promise(requestAnimationFrame);
      find()?.click();
    }, testId);
  }

  /** Picks the file at `path` in a field for files. */
  async pickFile(testId: string, path: string): Promise<void> {
    const expression = `document.querySelector('[data-testid="${testId}"]')`;
    const { result } = await this.send("Runtime.evaluate", { expression });
    await this.send("DOM.setFileInputFiles", { objectId: result.objectId, files: [path] });
  }

  async processId(): Promise<number> {
    const { processInfo } = await this.#devTools.send("SystemInfo.getProcessInfo");
    // The browser keeps an empty page in reserve, which has used less time.
    const pages = processInfo.filter(({ type }) => type === "renderer").sort((a, b) => b.cpuTime - a.cpuTime);
    if (!pages[0]) throw new Error("the page has no process");
    return pages[0].id;
  }
}

async function connect(portFile: string): Promise<DevTools> {
  for (;;) {
    await setTimeout(50);
    const [port, path] = existsSync(portFile) ? readFileSync(portFile, "utf8").split("\n") : [];
    if (!path) continue;
    const socket = new WebSocket(`ws://127.0.0.1:${port}${path}`);
    await once(socket, "open");
    const output = new Readable({ read() {} });
    socket.addEventListener("message", ({ data }) => output.push(`${data}\0`));
    const input = new Writable({
      write(message, _, done) {
        socket.send(message.subarray(0, -1).toString());
        done();
      },
    });
    return new DevTools(input, output);
  }
}

async function findPage(devTools: DevTools): Promise<string> {
  for (;;) {
    const { targetInfos } = await devTools.send("Target.getTargets");
    const page = targetInfos.find(({ type, url }) => type === "page" && /^(https|app):/.test(url));
    if (page) return page.targetId;
    await setTimeout(50);
  }
}
