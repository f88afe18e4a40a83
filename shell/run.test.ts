/*
 * Starts `run.ts` as a real process, with a small program in a temporary folder and a script in
 * place of the browser. A test gives `run` the main script, waits with `says` until some output
 * has come, ends the program in some way and checks its exit code and output through `ended`.
 * Marker files in the folder tell when the fake browser has started and ended.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { writeBrowser, writeScript } from "./testing/fakeBrowser.ts";

let folder: string;
const programs: ChildProcess[] = [];
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "run-"));
  // `run.ts` reads `main` from here, and `run` writes the script under that name.
  writeFileSync(join(folder, "package.json"), '{ "name": "small", "main": "main.mjs" }');
});
afterEach(() => {
  // A program that still runs has failed its test.
  for (const program of programs.splice(0)) program.kill("SIGKILL");
  // Processes that are just ending may still write here, so removal is tried again if the folder
  // is busy or not empty.
  rmSync(folder, { recursive: true, force: true, maxRetries: 20 });
});

/** Runs a main script, and gives what the program and the shell have written. */
function run(script: string, browser = writeBrowser(join(folder, "browser")), look = "--headless", env = {}) {
  writeFileSync(join(folder, "main.mjs"), `import { app } from "electron";\n${script}`);
  // Node's warnings about experimental features would otherwise land in `said`, which one test
  // compares as a whole.
  const args = ["--disable-warning=ExperimentalWarning", join(import.meta.dirname, "run.ts")];
  // The `ipc` channel lets a test play the loss of the starter by disconnecting. `detached` gives
  // the program a process group of its own, so a signal to the group doesn't hit the test runner.
  const program = spawn(process.execPath, [...args, look, `--user-data-dir=${folder}/data`, folder], {
    env: { ...process.env, ...env, SHELL_BROWSER: browser },
    stdio: ["ignore", "pipe", "pipe", "ipc"],
    detached: true,
  });
  programs.push(program);
  let said = "";
  for (const stream of [program.stdout, program.stderr]) {
    stream?.setEncoding("utf8").on("data", (text: string) => {
      said += text;
    });
  }
  // `exit` may come before the last output has been read, so `ended` waits for both streams to
  // close too. The waiting begins here, lest a close be missed.
  const closed = [program.stdout!, program.stderr!].map((stream) => once(stream, "close"));
  const ended = once(program, "exit").then(async ([code]) => {
    await Promise.all(closed);
    return { code, said };
  });
  return { program, ended, says: (words: string) => expect.poll(() => said).toContain(words) };
}

const TELLS = `
  app.whenReady().then(() => console.log("ready"));
  app.on("will-quit", () => console.log("goes"));`;

test.skipIf(process.platform === "win32")(
  "a program ends in good order when it is asked to, or when its starter is gone",
  async () => {
    // `undefined` stands for the starter's end: the channel is closed and no signal is sent.
    for (const end of ["SIGTERM", "SIGINT", "SIGHUP", undefined] as const) {
      const { program, ended, says } = run(TELLS);
      await says("ready");
      // The program may be ready before its browser runs, and a browser that never started
      // couldn't leave the mark of its end.
      await expect.poll(() => existsSync(join(folder, "browser.started"))).toBe(true);
      // A signal from a terminal reaches all processes that were started there.
      if (end) process.kill(-program.pid!, end);
      else program.disconnect();
      expect(await ended).toEqual({ code: 0, said: "ready\ngoes\n" });
      // The browser ends in good order as well, but perhaps a little later.
      await expect.poll(() => existsSync(join(folder, "browser.ended"))).toBe(true);
      // All rounds use one folder, so marks left from this one would satisfy the next round's
      // polls too early.
      for (const name of ["started", "ended"]) rmSync(join(folder, `browser.${name}`));
    }
  },
);

test("a fault at the start ends a program, and one in a listener doesn't; it may refuse to end", async () => {
  expect(await run(`throw new Error("no start");`).ended).toMatchObject({ code: 1, said: /no start/ });
  // The failing listener must not keep `whenReady` from being fulfilled. `once` makes the program
  // refuse the first request to end and obey the second.
  const { program, ended, says } = run(`${TELLS}
    app.once("ready", () => { throw new Error("a slip"); });
    app.once("before-quit", (event) => { event.preventDefault(); console.log("not yet"); });`);
  await says("Uncaught in the main process: Error: a slip");
  await says("ready");
  program.kill();
  await says("not yet");
  program.kill();
  expect(await ended).toMatchObject({ code: 0 });
});

test.runIf(process.platform === "linux")("a program whose display has ended goes on without a window", async () => {
  // `--mute-audio` takes the place of `--headless`, so the program wants a display, and there is
  // none under this number.
  const { program, ended, says } = run(TELLS, undefined, "--mute-audio", { DISPLAY: ":98765", WAYLAND_DISPLAY: "" });
  await says("ready");
  program.kill();
  expect((await ended).said).toContain("No display here");
});

test.skipIf(process.platform === "win32")("a program whose browser ends goes with it, and says why", async () => {
  // Even a browser that exits with 0 is a failure for the program if it ends too soon, hence the
  // code 1 below.
  const browser = writeScript(join(folder, "browser"), "exit 0");
  expect(await run(TELLS, browser).ended).toMatchObject({
    code: 1,
    said: expect.stringContaining("browser ended without a window (code 0)."),
  });
  const { ended, says } = run(TELLS);
  await says("ready");
  await expect.poll(() => existsSync(join(folder, "browser.started"))).toBe(true);
  // The mark of the start holds the fake browser's process id, so the kill hits the browser and
  // not the program.
  process.kill(JSON.parse(readFileSync(join(folder, "browser.started"), "utf8")).pid, "SIGKILL");
  expect(await ended).toMatchObject({ code: 1, said: /browser ended .*SIGKILL/ });
});

test.runIf(process.platform === "linux")(
  "a program that can't start says why in a window, and ends when that is closed",
  async () => {
    const notes = join(folder, "shown");
    // Stands in for the dialog tool and notes its arguments. The folder comes first in `PATH`, so
    // this script is found before an installed one.
    writeScript(join(folder, "zenity"), `echo "$@" > "${notes}"`);
    const env = { DISPLAY: "elsewhere:0", PATH: `${folder}:${process.env.PATH}` };
    // The script looks for the notes right after `showErrorBox`: `closed true` shows that the call
    // returns only once the window's process has done its work.
    const script = `import { dialog } from "electron";
    dialog.showErrorBox("No place", "Not in <data> & co.");
    console.log("closed", (await import("node:fs")).existsSync("${notes}"));
    app.exit(1);`;
    const { code, said } = await run(script, undefined, "--mute-audio", env).ended;
    expect([code, said]).toEqual([1, expect.stringContaining("No place\nNot in <data> & co.\n")]);
    expect(said).toContain("closed true");
    expect(readFileSync(notes, "utf8")).toContain("--title=No place --text=Not in <data> & co.");
    // Without this, the notes of the first run would make the headless one, which shows no window,
    // print `closed true`.
    rmSync(notes);
    expect((await run(script, undefined, "--headless", env).ended).said).toContain("closed false");
  },
);
