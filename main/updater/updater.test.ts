import { type ChildProcess, spawn } from "node:child_process";
import { createHash } from "node:crypto";
import { EventEmitter } from "node:events";
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { SWAP_SCRIPT } from "./installUpdate.ts";
import { registerUpdaterHandlers } from "./registerUpdaterHandlers.ts";
import { semverGt } from "./semverGt.ts";
import { fetchFollowing } from "./updateHost.ts";

const shell = vi.hoisted(() => ({
  handlers: new Map<string, (event: unknown) => Promise<unknown>>(),
  percents: [] as number[],
  quits: 0,
}));
vi.mock("electron", () => ({
  app: { isPackaged: true, getVersion: () => "0.3.87", getPath: () => "/dev/null", quit: () => shell.quits++ },
  BrowserWindow: {
    getAllWindows: () => [
      { webContents: { send: (_event: string, { percent }: { percent: number }) => shell.percents.push(percent) } },
    ],
  },
  ipcMain: {
    handle: (channel: string, handler: (event: unknown) => Promise<unknown>) => shell.handlers.set(channel, handler),
  },
}));
vi.mock("node:child_process", async (original) => {
  const system = await original<typeof import("node:child_process")>();
  // The tool that unpacks a bundle only exists on macOS, so it is replaced here.
  const execFile = (_tool: string, [, , folder]: string[], done: () => void) => {
    mkdirSync(join(folder!, "Corvane.app"));
    done();
  };
  return { ...system, execFile, spawn: vi.fn(system.spawn) };
});

const PROGRAM = Buffer.from(`#!/bin/bash\necho new >> "$STARTED"\nexit\n${"the new program".repeat(10_000)}`);
const digest = createHash("sha512").update(PROGRAM).digest("hex").toUpperCase();
let manifest: Record<string, unknown>;
/** Sends the second half of the program, which is held back until then. */
let release: (() => void) | undefined;
let isSlow = false;

const server = createServer((request, response) => {
  if (request.url === "/moved.json") return response.writeHead(302, { Location: "/real.json" }).end();
  if (request.url === "/real.json") return response.end(JSON.stringify(manifest));
  if (request.url?.startsWith("/folder/")) return response.writeHead(302, { Location: "/moved.json" }).end();
  if (request.url !== "/program") return response.writeHead(404).end();
  // Some servers don't tell the length of their answer.
  if (!isSlow) return response.writeHead(200).end(PROGRAM);
  response.writeHead(200, { "Content-Length": PROGRAM.length });
  response.write(PROGRAM.subarray(0, PROGRAM.length / 2));
  release = () => response.end(PROGRAM.subarray(PROGRAM.length / 2));
});

let origin: string;
const temporary = mkdtempSync(join(tmpdir(), "updater-"));
const downloads = () => readdirSync(temporary);
const ask = (operation: string) =>
  shell.handlers.get(`updater:${operation}`)!({ senderFrame: { url: "app://corvane/", parent: null } });

beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  vi.stubEnv("CORVANE_UPDATE_BASE", `${origin}/folder`);
  vi.stubEnv("TMPDIR", temporary);
  vi.spyOn(process, "platform", "get").mockReturnValue("linux");
  vi.spyOn(process, "arch", "get").mockReturnValue("x64");
});
afterAll(() => {
  server.close();
  rmSync(temporary, { recursive: true });
});
beforeEach(() => {
  isSlow = false;
  shell.quits = 0;
  shell.percents.length = 0;
  manifest = { version: "0.3.88", notes: "Better", url: `${origin}/program`, sha512: digest };
  registerUpdaterHandlers();
});

test.each([
  ["0.3.88", "0.3.87", true],
  ["0.3.87", "0.3.87", false],
  ["0.2.99", "0.3.87", false],
  ["v1.0.0", "0.3.87", true],
  ["0.3.87+build.5", "0.3.87", false],
  ["0.3.88-dev.1", "0.3.87", true],
  ["0.3.87-dev.10", "0.3.87-dev.9", true],
  ["0.3.87", "0.3.87-dev.9", true],
  ["1.0.0-alpha.1", "1.0.0-alpha", true],
  ["1.0.0-1", "1.0.0-alpha", false],
])("%s is newer than %s: %s", (candidate, current, expected) => {
  expect(semverGt(candidate, current)).toBe(expected);
});

test("an update is found behind redirects, downloaded, verified, and only then installed", async () => {
  await expect(ask("download")).rejects.toThrow("updater: check before download");
  expect(await ask("check")).toEqual({ available: true, ...manifest, sha512: digest.toLowerCase() });
  await expect(ask("install")).rejects.toThrow("updater: download before install");
  await ask("download");
  expect(shell.percents).toEqual([100]);
  const [folder = ""] = downloads();
  const file = join(temporary, folder, "corvane-update.AppImage");
  const program = readFileSync(file);
  writeFileSync(file, "another program");
  await expect(ask("install")).rejects.toThrow("sha512 mismatch");
  writeFileSync(file, program);
  vi.stubEnv("APPIMAGE", undefined);
  await expect(ask("install")).rejects.toThrow("$APPIMAGE not set");
  expect(shell.quits).toBe(0);
  await ask("check");
  await expect(ask("install")).rejects.toThrow("updater: download before install");
});

test("a second download is refused, a check doesn't end the first, and a cancelled one leaves nothing", async () => {
  isSlow = true;
  await ask("check");
  const first = ask("download") as Promise<void>;
  await expect.poll(() => shell.percents).toContain(50);
  await expect(ask("download")).rejects.toThrow("running already");
  await ask("check");
  release?.();
  await first;
  // The update has been downloaded already, so nothing is fetched.
  await ask("download");

  isSlow = false;
  writeFileSync(join(temporary, downloads()[0] ?? "", "corvane-update.AppImage"), "another program");
  const both = await Promise.allSettled([ask("download"), ask("download")]);
  expect(both.map(({ status }) => status).sort()).toEqual(["fulfilled", "rejected"]);

  isSlow = true;
  await ask("check");
  shell.percents.length = 0;
  const second = ask("download") as Promise<void>;
  await expect.poll(() => shell.percents).toContain(50);
  await ask("cancel");
  await expect(second).rejects.toThrow("updater: cancelled");
  await ask("check");
  expect(downloads()).toEqual([]);
});

test("what the last check has found is downloaded", async () => {
  Object.assign(manifest, { url: `${origin}/gone`, notes: null });
  expect(await ask("check")).toMatchObject({ notes: "" });
  manifest.url = `${origin}/program`;
  expect(await ask("check")).toMatchObject({ available: true });
  manifest.version = "0.3.87";
  expect(await ask("check")).toMatchObject({ available: false });
  await ask("download");
  await ask("check");
});

test("a protected connection is not left for an open one", async () => {
  vi.stubGlobal("fetch", async () => new Response(null, { status: 302, headers: { Location: "http://host.test/" } }));
  const following = fetchFollowing("https://host.test/", new AbortController().signal);
  await expect(following).rejects.toThrow("refusing a redirect");
  vi.unstubAllGlobals();
});

test.each([
  ["another digest", { sha512: "0".repeat(128) }, "download", "sha512 mismatch"],
  ["a program that isn't there", { url: "gone" }, "download", "download failed (404)"],
  ["an address that is none", { url: "file:///etc/passwd" }, "check", "the manifest is not one"],
  ["no version", { version: 7 }, "check", "the manifest is not one"],
])("a manifest with %s leads to no installation", async (_name, change, operation, message) => {
  Object.assign(manifest, change);
  if (manifest.url === "gone") manifest.url = `${origin}/gone`;
  if (operation === "download") await ask("check");
  await expect(ask(operation)).rejects.toThrow(message);
  await expect(ask("install")).rejects.toThrow("updater: download before install");
});

function startNothing(): ChildProcess {
  const child = Object.assign(new EventEmitter(), { unref() {} });
  setImmediate(() => child.emit("spawn"));
  return child as unknown as ChildProcess;
}

test("on a Mac the whole bundle is replaced, and opened again", async () => {
  const system = vi.spyOn(process, "platform", "get").mockReturnValue("darwin");
  const { execPath } = process;
  process.execPath = "/Applications/Corvane.app/Contents/MacOS/Corvane";
  vi.mocked(spawn).mockImplementationOnce(startNothing);
  await ask("check");
  await ask("download");
  const [folder = ""] = downloads();
  await ask("install");
  const [, [, pid, ...paths] = []] = vi.mocked(spawn).mock.lastCall!;
  expect(pid).toBe(`${process.pid}`);
  expect(paths).toEqual([join(temporary, folder, "Corvane.app"), "/Applications/Corvane.app", "/usr/bin/open"]);
  expect(shell.quits).toBe(1);
  await ask("check");
  process.execPath = execPath;
  system.mockReturnValue("linux");
});

test("on Windows the installer is started, which waits for the program's end by itself", async () => {
  const system = vi.spyOn(process, "platform", "get").mockReturnValue("win32");
  vi.mocked(spawn).mockImplementationOnce(startNothing);
  await ask("check");
  await ask("download");
  const [folder = ""] = downloads();
  await ask("install");
  const [program, args] = vi.mocked(spawn).mock.lastCall!;
  expect([program, args, shell.quits]).toEqual([join(temporary, folder, "corvane-update.exe"), [], 1]);
  await ask("check");
  system.mockReturnValue("linux");
});

test.runIf(existsSync("/bin/bash"))("an update is installed when the running program has ended", async () => {
  const home = mkdtempSync(join(tmpdir(), "installed-"));
  const [program, started, sleep] = ["corvane.AppImage", "started", "sleep"].map((name) => join(home, name));
  writeFileSync(program!, "the old program");
  writeFileSync(started!, "");
  writeFileSync(sleep!, `#!/bin/bash\necho waiting >> "$STARTED"\nexec /bin/sleep "$@"\n`, { mode: 0o755 });
  vi.stubEnv("APPIMAGE", program);
  vi.stubEnv("STARTED", started);
  await ask("check");
  await ask("download");
  vi.stubEnv("PATH", home);
  await expect(ask("install")).rejects.toThrow("ENOENT");
  expect(shell.quits).toBe(0);

  vi.stubEnv("PATH", `${home}:/usr/bin:/bin`);
  const running = spawn("cat");
  vi.spyOn(process, "pid", "get").mockReturnValue(running.pid!);
  await ask("install");
  expect(shell.quits).toBe(1);
  const steps = () => readFileSync(started!, "utf8");
  await expect.poll(steps).toContain("waiting");
  expect(readFileSync(program!, "utf8")).toBe("the old program");
  running.stdin.end();
  await expect.poll(steps).toMatch(/^(waiting\n)+new\n$/);
  expect(readFileSync(program!).equals(PROGRAM)).toBe(true);
  rmSync(home, { recursive: true });
  expect(downloads()).toEqual([]);
});

test.runIf(existsSync("/bin/bash"))(
  "the new program takes the old one's place, or the old one starts again",
  async () => {
    const home = mkdtempSync(join(tmpdir(), "swap "));
    const program = (name: string) => `#!/bin/bash\necho ${name} >> "${home}/started"\n`;
    const old = join(home, 'old "$(touch hacked)" program');
    const swap = async (replacement: string) => {
      const folder = join(home, "private");
      mkdirSync(folder, { recursive: true });
      const script = join(folder, "corvane-swap.sh");
      writeFileSync(script, SWAP_SCRIPT);
      writeFileSync(join(folder, "download"), program("new"), { mode: 0o755 });
      const child = spawn("bash", [script, "999999999", join(folder, replacement), old, ""], { cwd: home });
      await new Promise((resolve) => child.once("close", resolve));
      expect(existsSync(folder)).toBe(false);
    };
    writeFileSync(old, program("old"), { mode: 0o755 });
    await swap("missing");
    // The new version can be copied, but can't be moved to its place.
    writeFileSync(join(home, "mv"), `#!/bin/bash\n[[ "$1" == *.new ]] || exec /bin/mv "$@"; exit 1\n`, { mode: 0o755 });
    vi.stubEnv("PATH", `${home}:/usr/bin:/bin`);
    await swap("download");
    vi.stubEnv("PATH", "/usr/bin:/bin");
    await swap("download");
    expect(readFileSync(join(home, "started"), "utf8")).toBe("old\nold\nnew\n");
    expect(existsSync(join(home, "hacked"))).toBe(false);
    rmSync(home, { recursive: true });
  },
);
