/*
 * Tests the log file and what the main process and the page write to it, in a temporary profile.
 * Lines arrive in the background, so the tests poll the file. All tests share it, and the first
 * compares its whole content, so it has to run before the others add lines.
 */
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test, vi } from "vitest";

const profile = mkdtempSync(join(tmpdir(), "log-"));
let write: (event: unknown, ...line: unknown[]) => void;
vi.mock("electron", () => ({
  app: { getPath: () => profile },
  ipcMain: {
    handle(_channel: string, listener: typeof write) {
      write = listener;
    },
  },
}));
afterAll(() => rmSync(profile, { recursive: true }));

const lines = () => readFileSync(join(profile, "logs", "renderer.log"), "utf8");

test("a line is written behind those of earlier starts, also when the one before it couldn't be", async () => {
  for (const line of ["first start\n", "second start\n"]) {
    // A fresh copy of the module stands for a new start of the program, which must append and not
    // overwrite.
    vi.resetModules();
    (await import("./logFile.ts")).appendToLog(line);
    await expect.poll(lines).toMatch(RegExp(`${line}$`));
  }
  // Without a reset this is the copy that wrote the last line, so getStream() gives the stream in
  // use.
  const { appendToLog, getStream } = await import("./logFile.ts");
  const full = getStream();
  full.destroy(new Error("ENOSPC"));
  // The next line is sent only after the stream has closed, so it can't slip into the broken one.
  await new Promise<void>((resolve) => full.once("close", () => resolve()));
  appendToLog("there is room again\n");
  await expect.poll(lines).toBe("first start\nsecond start\nthere is room again\n");
});

test("the terminal shows what the main process logs, for as long as there is one", async () => {
  const write = vi.spyOn(process.stdout, "write").mockReturnValue(true);
  // Counted before the fresh logger is loaded, so that the difference is what it adds.
  const listeners = process.stdout.listenerCount("error");
  vi.resetModules();
  const { mainLogger } = await import("./mainLogger.ts");
  mainLogger.warn("[main] slow start");
  const shown = write.mock.calls.map(([line]) => line);
  write.mockRestore();
  expect(shown).toEqual([expect.stringMatching(/\[WARN\] \[main\] slow start\n$/)]);
  await expect.poll(lines).toContain(shown[0]);
  // An unheard error of the terminal would end the program.
  expect(process.stdout.listenerCount("error")).toBe(listeners + 1);
});

test("the page's lines stand there, too, and nothing else that it sends", async () => {
  (await import("./registerLogHandlers.ts")).registerLogHandlers();
  const event = { senderFrame: { url: "app://corvane/", parent: null } };
  // The first has a number for its level, the second a text in place of the list.
  for (const faulty of [
    [7, ["x"]],
    ["warn", "x"],
  ]) {
    expect(() => write(event, ...faulty)).toThrow("expected a level and a list");
  }
  write(event, "warn", ["slow request"]);
  await expect.poll(lines).toMatch(/slow request\n$/);
});
