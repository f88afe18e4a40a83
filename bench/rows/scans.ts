/*
 * Measures the reading of scanned PDFs, with one page and with ten. `rows` yields four rows after
 * each scan, so the figures of the short one are out before the long one begins. For each scan it
 * writes a temporary PDF, lets `readScan` upload it and removes it again. `readScan` stops at the
 * dialog's last button, which `readingTimes` presses inside the page when its clock starts.
 */
import { rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { LINES_ON_PAGE, type PrintedPage, scan } from "../../e2e/app/scans.ts";
import { startWithBooks } from "../../e2e/startWithBooks.ts";
import { story } from "../../e2e/story.ts";
import type { Row } from "../Row.ts";
import { UnwatchedPage } from "../UnwatchedPage.ts";
import { watchMemory } from "../watchMemory.ts";

/** Scanned pages, from "Upload" to the book on the shelf, with the start of the recognizer told apart. */
export async function* rows(): AsyncGenerator<Row> {
  const { program, backend } = await startWithBooks();
  for (const count of [1, 10]) {
    const file = join(tmpdir(), `corvane-bench-${process.pid}.pdf`);
    const pages = Array.from({ length: count }, (): PrintedPage => ({ paragraphs: [story("Ida", 60)] }));
    writeFileSync(file, await scan(program, "'EB Garamond'", pages));
    const { started, read, longestWait, peak } = await UnwatchedPage.during(program, (page) => readScan(page, file));
    rmSync(file);
    // The aim for reading allows 3 seconds for every three pages begun: 3,000 ms for one page and
    // 12,000 ms for ten, as 10 / 3 is rounded up to 4.
    yield* [
      {
        name: `a scan of ${count} × ${LINES_ON_PAGE} lines: until the recognizer is ready`,
        value: started,
        unit: "ms",
        aim: 5000,
      },
      { name: "  until all pages are read", value: read, unit: "ms", aim: 3000 * Math.ceil(count / 3) },
      { name: "  longest wait of the window meanwhile", value: longestWait, unit: "ms", aim: 50 },
      { name: "  memory of the page at most", value: peak, unit: "MB" },
    ] satisfies Row[];
  }
  await program.stop();
  await backend.close();
}

async function readScan(page: UnwatchedPage, file: string) {
  await page.click("home-upload-btn");
  await page.pickFile("upload-file-input", file);
  await page.click("upload-dest-local");
  // Started before the button is pressed, so the peak covers the start of the recognizer as well.
  const memory = await watchMemory(page);
  // The order within the object matters: the reading is awaited first, and the watch is stopped
  // after it.
  return { ...(await page.evaluate(readingTimes)), peak: memory.stop() };
}

/** Runs in the page, so it has all it needs in itself. */
async function readingTimes(): Promise<{ started: number; read: number; longestWait: number }> {
  const dialog = () => document.querySelector('[data-testid="upload-modal"]');
  const startedAt = performance.now();
  let readyAt = 0;
  let longestWait = 0;
  let before = startedAt;
  document.querySelector<HTMLElement>('[data-testid="dialog-cta"]')?.click();
  while (dialog()) {
    await new Promise((resolve) => setTimeout(resolve));
    const now = performance.now();
    longestWait = Math.max(longestWait, now - before);
    before = now;
    if (!readyAt && dialog()?.textContent?.includes("Recognizing")) readyAt = now;
  }
  // `before` holds the moment when the dialog was found gone. With a start at 100, ready at 1,100
  // and gone at 4,100, this gives 1,000 and 3,000.
  return { started: readyAt - startedAt, read: before - readyAt, longestWait };
}
