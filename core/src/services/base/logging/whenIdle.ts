import type { LogLevel } from "./clientLogger.ts";

/** After this time, lines are written even if the window is still busy. */
const PATIENCE_MS = 1000;

/** How many lines are written at once: few enough for a short idle moment. */
const LINES_AT_A_TIME = 20;

/**
 * Writes lines in order, but only when the window has nothing better to do: to print one takes longer than many a thing it
 * tells of. An error is written at once, with all that led to it, and nothing is lost when the window closes.
 */
export function whenIdle<Line extends [level: LogLevel, ...unknown[]]>(
  write: (lines: readonly Line[]) => void,
): (...line: Line) => void {
  const waiting: Line[] = [];
  const writeAll = () => write(waiting.splice(0));
  const writeSome = (deadline: IdleDeadline) => {
    do write(waiting.splice(0, LINES_AT_A_TIME));
    while (waiting.length > 0 && deadline.timeRemaining() > 1);
    if (waiting.length > 0) wait();
  };
  const wait = () => requestIdleCallback(writeSome, { timeout: PATIENCE_MS });
  addEventListener("pagehide", writeAll);

  return (...line) => {
    waiting.push(line);
    if (line[0] === "error") writeAll();
    else if (waiting.length === 1) wait();
  };
}
