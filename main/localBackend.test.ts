import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, renameSync, rmSync } from "node:fs";
import { connect, createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import { startLocalBackend } from "./localBackend.ts";

const home = mkdtempSync(join(tmpdir(), "backend-"));
let profile = home;
vi.mock("electron", () => ({ app: { getPath: () => profile } }));
vi.mock("./log/mainLogger.ts", () => ({ mainLogger: { warn() {} } }));
vi.mock("node:child_process", async (original) => {
  const { spawn, ...others } = await original<typeof import("node:child_process")>();
  return { ...others, spawn: vi.fn(spawn) };
});
afterAll(() => rmSync(home, { recursive: true, force: true, maxRetries: 20 }));

/** Lets the next backend end as soon as it is started. */
function endAtOnce(): void {
  const start = vi.mocked(spawn).getMockImplementation()!;
  vi.mocked(spawn).mockImplementationOnce((program, _args, options) => start(program, ["--eval", ""], options));
}

test("the backend of this computer finds a free port, and whoever asks while it starts again is answered", async () => {
  const neighbour = createServer();
  await new Promise((resolve) => {
    neighbour.once("error", resolve).listen(31850, "127.0.0.1", () => resolve(undefined));
  });
  const others = process.listeners("exit");
  const origin = await startLocalBackend();
  // The backend gets a folder in which accounts are found again, and doesn't hear Ctrl+C in the terminal.
  const [, args, options] = vi.mocked(spawn).mock.calls[0]!;
  expect(args).toContain(`--data-dir=${join(profile, "local-backend")}`);
  expect(options.detached).toBe(process.platform !== "win32");
  expect(new URL(origin).port).not.toBe("31850");
  const signIn = async () => (await fetch(`${origin}/api/v1/auth/guest`, { method: "POST" })).status;
  expect(await signIn()).toBe(200);
  for (const startsAtOnce of [true, false]) {
    const backend: ChildProcess = vi.mocked(spawn).mock.results.at(-1)?.value;
    if (!startsAtOnce) endAtOnce();
    // The backend ends with the program.
    if (startsAtOnce) process.listeners("exit").find((listener) => !others.includes(listener))?.(0);
    else backend.kill("SIGKILL");
    await once(backend, "exit");
    // Somebody who hangs up while waiting for the backend does no harm.
    const impatient = connect(Number(new URL(origin).port), "127.0.0.1");
    await once(impatient, "connect");
    impatient.resetAndDestroy();
    expect(await signIn()).toBe(200);
  }
  neighbour.close();
});

test("while the drive with the accounts is away nobody gets empty ones in their place", async () => {
  profile = join(home, "drive");
  const origin = await startLocalBackend();
  const backend: ChildProcess = vi.mocked(spawn).mock.results.at(-1)?.value;
  const { sessionToken } = await (await fetch(`${origin}/api/v1/auth/guest`, { method: "POST" })).json();
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  vi.mocked(spawn).mockClear();
  backend.kill("SIGKILL");
  await once(backend, "exit");
  renameSync(profile, join(home, "away"));
  vi.advanceTimersByTime(10_000);
  expect(spawn).not.toHaveBeenCalled();
  renameSync(join(home, "away"), profile);
  vi.advanceTimersByTime(1000);
  vi.useRealTimers();
  const headers = { Authorization: `Bearer ${sessionToken}` };
  expect((await fetch(`${origin}/api/v1/auth/me`, { headers })).status).toBe(200);
});

test("a backend that ends at once keeps nobody waiting", async () => {
  endAtOnce();
  await expect(startLocalBackend()).rejects.toThrow("ended before it was ready");
});
