import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";

const profile = mkdtempSync(join(tmpdir(), "log-"));
vi.mock("electron", () => ({ app: { getPath: () => profile } }));

test("a line is written behind those of earlier starts, also when the one before it couldn't be", async () => {
  onTestFinished(() => rmSync(profile, { recursive: true }));
  const lines = () => readFileSync(join(profile, "logs", "renderer.log"), "utf8");
  for (const line of ["first start\n", "second start\n"]) {
    vi.resetModules();
    (await import("./logFile.ts")).appendToLog(line);
    await expect.poll(lines).toMatch(RegExp(`${line}$`));
  }
  const { appendToLog, getStream } = await import("./logFile.ts");
  const full = getStream();
  full.destroy(new Error("ENOSPC"));
  await new Promise<void>((resolve) => full.once("close", () => resolve()));
  appendToLog("there is room again\n");
  await expect.poll(lines).toBe("first start\nsecond start\nthere is room again\n");
});
