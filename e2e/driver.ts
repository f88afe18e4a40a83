import { type ChildProcess, spawn } from "node:child_process";
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import Database from "better-sqlite3";
import { type Browser, chromium, type Page } from "playwright-core";
import { programCommand } from "../scripts/lib/program.mjs";

const START_PATIENCE_MS = 120_000;
const QUIT_PATIENCE_MS = 30_000;
const ACTION_PATIENCE_MS = 120_000;
/** An address where nobody answers: a program without a backend of its own is offline. */
const NO_BACKEND = "http://127.0.0.1:9";

export interface StartOptions {
  /** A data folder that outlives the program; by default a fresh one, removed at the end. */
  profile?: string;
  /** Further environment variables, such as `CORVANE_BACKEND_ORIGIN`. */
  env?: Record<string, string | undefined>;
  args?: string[];
  /** The program to start: a folder with a `package.json`, by default this one. */
  folder?: string;
}

/**
 * Starts the built program without a visible window, apart from everything that belongs to a user of this computer, and
 * attaches to its page. It ends with the test that has started it, or else with the test file.
 */
export async function startProgram(options: StartOptions = {}): Promise<Program> {
  const program = new Program(options);
  running.add(program);
  await program.start();
  return program;
}

const running = new Set<Program>();

if (process.env.VITEST) {
  const { afterAll, afterEach, beforeEach, expect } = await import("vitest");
  const stopAllBut = (others: ReadonlySet<Program>) =>
    Promise.all([...running].filter((program) => !others.has(program)).map((program) => program.stop()));
  let startedBefore: ReadonlySet<Program> = new Set();
  beforeEach(() => {
    startedBefore = new Set(running);
  });
  afterEach(async () => {
    const programs = [...running];
    await stopAllBut(startedBefore);
    expect(programs.flatMap(({ faults }) => faults.splice(0))).toEqual([]);
  });
  afterAll(async () => {
    await stopAllBut(new Set());
  });
}
process.on("exit", () => {
  for (const program of running) program.abandon();
});

export class Program {
  readonly profile: string;
  readonly #options: StartOptions;
  /** Everything of the desktop that the program might touch: settings, downloads, openers. */
  readonly #home = mkdtempSync(join(tmpdir(), "corvane-test-"));
  readonly #databases: Database.Database[] = [];
  /** Errors of the page that nobody has taken up. */
  readonly faults: string[] = [];
  #output = "";
  #process: ChildProcess | undefined;
  #browser: Browser | undefined;
  #page: Page | undefined;

  constructor(options: StartOptions) {
    this.#options = options;
    this.profile = options.profile ?? join(this.#home, "profile");
    this.#furnishHome();
  }

  /** The program's page, to be driven with playwright. */
  get page(): Page {
    if (!this.#page) throw new Error("The program is not running");
    return this.#page;
  }

  get pid(): number | undefined {
    return this.#process?.pid;
  }

  async start(): Promise<void> {
    const portFiles = ["browser", "."].map((folder) => join(this.profile, folder, "DevToolsActivePort"));
    for (const file of portFiles) rmSync(file, { force: true });
    const child = this.launch();
    this.#process = child;
    const port = await this.#until("opened its debugging port", () => {
      const file = portFiles.find((path) => existsSync(path));
      return file && readFileSync(file, "utf8").split("\n", 2)[1]
        ? readFileSync(file, "utf8").split("\n")[0]
        : undefined;
    });
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
    this.#browser = browser;
    this.#page = await this.#until("opened its page", () =>
      browser
        .contexts()
        .flatMap((context) => context.pages())
        .find((page) => /^(https?|app):/.test(page.url())),
    );
    this.#page.setDefaultTimeout(ACTION_PATIENCE_MS);
    this.#page.on("pageerror", ({ stack = "" }) => this.faults.push(stack));
    await this.#page.waitForLoadState();
  }

  /** Starts a process of this program and profile, and nothing more: a second one hands over to the first. */
  launch(...args: string[]): ChildProcess {
    const command = programCommand(
      [
        `--user-data-dir=${this.profile}`,
        "--remote-debugging-port=0",
        "--headless",
        ...(this.#options.args ?? []),
        ...args,
      ],
      this.#options.folder,
    );
    const child = spawn(command.command, command.args, {
      env: {
        ...command.env,
        CORVANE_BACKEND_ORIGIN: NO_BACKEND,
        XDG_CONFIG_HOME: join(this.#home, "config"),
        XDG_DATA_HOME: join(this.#home, "share"),
        PATH: join(this.#home, "bin") + delimiter + process.env.PATH,
        ...this.#options.env,
      },
      // The program quits when the channel closes, also when this process is killed.
      stdio: ["ignore", "pipe", "pipe", "ipc"],
    });
    for (const stream of [child.stdout, child.stderr]) {
      stream?.setEncoding("utf8").on("data", (text: string) => {
        this.#output += text;
      });
    }
    return child;
  }

  click(testId: string): Promise<void> {
    return this.page.getByTestId(testId).click();
  }

  /** Waits for an element that may be on the page for a moment only. To be called before what brings it there. */
  async glimpse(selector: string): Promise<void> {
    await this.page.waitForFunction((selector) => document.querySelector(selector) !== null, selector);
  }

  /** Shows another address of the program, as its own links do. */
  async goTo(path: string): Promise<void> {
    await this.page.evaluate((path) => {
      history.pushState({ idx: history.length, key: path }, "", path);
      dispatchEvent(new PopStateEvent("popstate", { state: history.state }));
    }, path);
  }

  /** Loads the page anew at another address of the program. */
  async load(path: string): Promise<void> {
    await this.page.goto(new URL(path, this.page.url()).href);
  }

  /** Saves a picture of the page as `test-results/NAME.png` and gives its path. */
  async screenshot(name: string): Promise<string> {
    const path = join(import.meta.dirname, "..", "test-results", `${name}.png`);
    await this.page.screenshot({ path });
    return path;
  }

  /** The program's database, for reading. */
  database(): Database.Database {
    const database = new Database(join(this.profile, "corvane.db"), { readonly: true });
    this.#databases.push(database);
    return database;
  }

  /** The files of the profile that hold a text, in either form in which the browser stores one. */
  filesHolding(text: string): string[] {
    const forms = [Buffer.from(text), Buffer.from(text, "utf16le")];
    return filesIn(this.profile).filter((path) => {
      const content = ifThere(() => readFileSync(path));
      return content && forms.some((form) => content.includes(form));
    });
  }

  /** The log file of both processes. */
  log(): string {
    const path = join(this.profile, "logs", "renderer.log");
    return existsSync(path) ? readFileSync(path, "utf8") : "";
  }

  /** What the program wrote to the terminal, over all its starts. */
  output(): string {
    return this.#output;
  }

  get downloadsFolder(): string {
    return join(this.#home, "downloads");
  }

  /** The names of the downloaded files. */
  downloads(): string[] {
    return readdirSync(this.downloadsFolder).sort();
  }

  /** The addresses that the program gave to the system's browser (on Linux, where that can be watched). */
  openedAddresses(): string[] {
    const path = join(this.#home, "opened");
    return existsSync(path) ? readFileSync(path, "utf8").split("\n").filter(Boolean) : [];
  }

  /** Ends the program, if it runs, and starts it again on the same data. */
  async restart(): Promise<void> {
    await this.quit();
    await this.start();
  }

  /** Ends the program as a user would. Its data stay. */
  async quit(): Promise<void> {
    await this.#end("SIGTERM");
  }

  /** Ends the program without a chance to save anything. */
  async kill(): Promise<void> {
    await this.#end("SIGKILL");
  }

  /** Ends the program and removes what it left. */
  async stop(): Promise<void> {
    await this.#end("SIGTERM");
    running.delete(this);
    // Processes of a killed browser may still write.
    rmSync(this.#home, { recursive: true, force: true, maxRetries: 20, retryDelay: 50 });
  }

  /** The last resort when there is no time to wait. */
  abandon(): void {
    this.#process?.kill("SIGKILL");
  }

  async #end(signal: "SIGTERM" | "SIGKILL"): Promise<void> {
    for (const database of this.#databases.splice(0)) database.close();
    const child = this.#process;
    this.#process = undefined;
    this.#page = undefined;
    if (child && child.exitCode === null && child.signalCode === null) {
      const ended = new Promise((resolve) => child.once("exit", resolve));
      child.kill(signal);
      const tooLong = setTimeout(() => child.kill("SIGKILL"), QUIT_PATIENCE_MS);
      await ended;
      clearTimeout(tooLong);
    }
    await this.#browser?.close().catch(() => {});
    this.#browser = undefined;
  }

  async #until<T>(what: string, look: () => T | undefined): Promise<T> {
    const patience = Date.now() + START_PATIENCE_MS;
    for (;;) {
      const found = look();
      if (found !== undefined) return found;
      const ended = this.#process?.exitCode !== null;
      if (ended || Date.now() > patience) {
        throw new Error(`The program ${ended ? "ended before it" : "has not"} ${what}. It wrote:\n${this.#output}`);
      }
      await sleep(10);
    }
  }

  #furnishHome(): void {
    for (const name of ["config", "share", "downloads", "bin"]) mkdirSync(join(this.#home, name));
    writeFileSync(join(this.#home, "config", "user-dirs.dirs"), `XDG_DOWNLOAD_DIR="${this.downloadsFolder}"\n`);
    const openers = { "xdg-open": `echo "$1" >> "${join(this.#home, "opened")}"`, "xdg-mime": "exit 0" };
    for (const [name, action] of Object.entries(openers)) {
      const path = join(this.#home, "bin", name);
      writeFileSync(path, `#!/bin/sh\n${action}\n`);
      chmodSync(path, 0o755);
    }
  }
}

function filesIn(folder: string): string[] {
  const entries = ifThere(() => readdirSync(folder, { withFileTypes: true })) ?? [];
  return entries.flatMap((entry) => {
    const path = join(folder, entry.name);
    if (entry.isDirectory()) return filesIn(path);
    return entry.isFile() ? [path] : [];
  });
}

/** Reads a file, or gives undefined when it is gone: a running browser deletes files that it has just listed. */
function ifThere<T>(read: () => T): T | undefined {
  try {
    return read();
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error;
    return undefined;
  }
}
