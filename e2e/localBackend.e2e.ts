import { execFileSync } from "node:child_process";
import { expect, test } from "vitest";
import { signInAsGuest } from "./app/account.ts";
import { upload } from "./app/upload.ts";
import { startProgram } from "./driver.ts";

test("a program without a configured backend brings its own, which comes back when it is killed", async () => {
  // An undefined variable is none: the driver's default would keep the program offline.
  const program = await startProgram({ env: { CORVANE_BACKEND_ORIGIN: undefined } });
  const backendPid = () => {
    const found = execFileSync("pgrep", ["-P", String(program.pid), "-f", "local-backend"], { encoding: "utf8" });
    return Number(found.trim());
  };
  await signInAsGuest(program);
  const first = backendPid();
  process.kill(first, "SIGKILL");
  await upload(program, "after.txt", "It went on as if nothing had happened. ".repeat(30), "cloud");
  expect(backendPid()).not.toBe(first);
});
