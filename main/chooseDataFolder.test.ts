import { chownSync, mkdirSync, mkdtempSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, relative } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";

const shell = vi.hoisted(() => ({
  version: "1.0.0",
  named: "",
  userData: "",
  packaged: true,
  exit: vi.fn(),
  say: vi.fn(),
}));
vi.mock("electron", () => ({
  app: {
    get isPackaged() {
      return shell.packaged;
    },
    getVersion: () => shell.version,
    getPath: (name: string) => (name === "userData" ? shell.userData : join(home, name)),
    setPath: (_name: string, path: string) => (shell.userData = path),
    commandLine: { getSwitchValue: () => shell.named },
    exit: shell.exit,
  },
  dialog: { showErrorBox: shell.say },
}));

const chmodSync = vi.hoisted(() => vi.fn());
vi.mock("node:fs", async (original) => {
  const real = await original<typeof import("node:fs")>();
  return { ...real, chmodSync: chmodSync.mockImplementation(real.chmodSync) };
});

let home: string;
beforeEach(() => {
  vi.resetModules();
  home = mkdtempSync(join(tmpdir(), "data-"));
  Object.assign(shell, { version: "1.0.0", named: "", packaged: true, userData: join(home, "corvane") });
  shell.exit.mockReset();
});
afterEach(() => rmSync(home, { recursive: true }));

const choose = async () => (await import("./chooseDataFolder.ts")).chooseDataFolder();

test.each([
  ["a release", "1.0.0", "", "corvane"],
  ["a development build", "1.0.0-dev.1", "", join("appData", "corvane-dev")],
  ["a program that is told where, from where it was started,", "1.0.0-dev.1", "named", "named"],
])("%s keeps its data where no other user can read them", async (_which, version, named, folder) => {
  Object.assign(shell, { version, named: named && relative(".", join(home, named)) });
  const path = join(home, folder);
  // A folder that was made elsewhere may be open to other users.
  mkdirSync(path, { recursive: true, mode: 0o755 });
  await choose();
  expect([shell.userData, shell.exit.mock.calls]).toEqual([path, []]);
  if (process.platform !== "win32") expect(statSync(path).mode & 0o777).toBe(0o700);
});

test("a program that runs from its sources leaves the installed one's data alone", async () => {
  shell.packaged = false;
  await choose();
  expect(shell.userData).toBe(join(home, "appData", "corvane-dev"));
});

test("a folder whose rights can't be changed, as on a drive of another system, is used all the same", async () => {
  chmodSync.mockImplementationOnce(() => {
    throw new Error("EPERM: operation not permitted, chmod");
  });
  await choose();
  expect([shell.exit.mock.calls, statSync(shell.userData).isDirectory()]).toEqual([[], true]);
});

test("a program that has nowhere to keep its data ends, and says why", async () => {
  writeFileSync(shell.userData, "in the way");
  await choose();
  expect(shell.exit).toHaveBeenCalledWith(1);
  expect(shell.say).toHaveBeenCalledExactlyOnceWith("The program can't start", expect.stringContaining(shell.userData));
});

test.skipIf(process.platform === "win32")(
  "a start with sudo leaves the data of whoever uses the program alone",
  async () => {
    mkdirSync(shell.userData);
    if (process.getuid?.() === 0) chownSync(shell.userData, 1000, 1000);
    const user = vi.spyOn(process, "getuid").mockReturnValue(0);
    await choose();
    user.mockRestore();
    expect(shell.exit).toHaveBeenCalledWith(1);
    expect(shell.say).toHaveBeenLastCalledWith("The program can't start", expect.stringContaining('without "sudo"'));
  },
);
