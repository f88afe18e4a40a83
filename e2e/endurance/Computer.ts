import { type ChildProcess, fork } from "node:child_process";
import { join } from "node:path";
import type { TestAccount } from "#core/data/outbox/testing/testAccount.ts";
import { type LocalBackend, startLocalBackend } from "../../local-backend/startLocalBackend.ts";

/** The program was killed before it answered. */
export class Killed extends Error {}

/** A profile of the program, with its own connection to the accounts, which can be made bad. */
export class Computer {
  readonly name: string;
  readonly #databasePath: string;
  readonly #line: LocalBackend;
  readonly #calls = new Map<number, PromiseWithResolvers<unknown>>();
  #process: ChildProcess | undefined;
  #lastCall = 0;

  private constructor(name: string, folder: string, line: LocalBackend) {
    this.name = name;
    this.#databasePath = join(folder, `${name}.db`);
    this.#line = line;
  }

  static async install(name: string, folder: string): Promise<Computer> {
    return new Computer(name, folder, await startLocalBackend({ dataDir: join(folder, "accounts"), control: 0 }));
  }

  get runs(): boolean {
    return this.#process !== undefined;
  }

  get origin(): string {
    return this.#line.origin;
  }

  /** Controls how bad the computer's connection is. */
  get control() {
    return this.#line.control!;
  }

  async start(account: TestAccount): Promise<void> {
    const settings = { databasePath: this.#databasePath, origin: this.origin };
    const child = fork(join(import.meta.dirname, "dataProgram.ts"), [JSON.stringify(settings)]);
    this.#process = child;
    const isUp = Promise.withResolvers<unknown>();
    this.#calls.set(0, isUp);
    child.on("message", ({ number, result, error }: { number: number; result?: unknown; error?: string }) => {
      const call = this.#calls.get(number);
      this.#calls.delete(number);
      if (error) call?.reject(new Error(error));
      else call?.resolve(result);
    });
    child.once("exit", () => {
      this.#process = undefined;
      for (const call of this.#calls.values()) call.reject(new Killed());
      this.#calls.clear();
    });
    await isUp.promise;
    await this.call("signIn", account);
  }

  /** Has the program carry out a command, named by a path as in "create.note". */
  async call<Result = void>(command: string, ...args: unknown[]): Promise<Result> {
    if (!this.#process) throw new Killed();
    const number = ++this.#lastCall;
    const call = Promise.withResolvers<unknown>();
    this.#calls.set(number, call);
    this.#process.send({ number, path: command.split("."), args });
    return (await call.promise) as Result;
  }

  async kill(): Promise<void> {
    const child = this.#process;
    if (!child) return;
    const ended = new Promise((resolve) => child.once("exit", resolve));
    child.kill("SIGKILL");
    await ended;
  }

  async remove(): Promise<void> {
    await this.kill();
    await this.#line.close();
  }
}
