import { LINES_ON_PAGE, type PrintedPage, scan } from "../../e2e/app/scans.ts";
import { pickFile } from "../../e2e/app/upload.ts";
import { startWithBooks } from "../../e2e/startWithBooks.ts";
import { story } from "../../e2e/story.ts";
import type { Row } from "../Row.ts";

/** Starting the recognizer takes long on a busy machine. */
const LONGEST_MS = 600_000;

/** Scanned pages, from "Upload" to the book on the shelf, with the start of the recognizer told apart. */
export async function rows(): Promise<Row[]> {
  const { program, backend } = await startWithBooks();
  program.page.setDefaultTimeout(LONGEST_MS);
  const measured: Row[] = [];
  for (const count of [1, 10]) {
    const pages = Array.from({ length: count }, (): PrintedPage => ({ paragraphs: [story("Ida", 60)] }));
    await pickFile(program, `${count}.pdf`, await scan(program, "'EB Garamond'", pages));
    await program.click("upload-dest-local");
    const { started, read, longestWait } = await program.page.evaluate(readingTimes);
    measured.push(
      {
        name: `a scan of ${count} × ${LINES_ON_PAGE} lines: until the recognizer is ready`,
        value: started,
        unit: "ms",
        aim: 5000,
      },
      { name: "  until all pages are read", value: read, unit: "ms", aim: 3000 * Math.ceil(count / 3) },
      { name: "  longest wait of the window meanwhile", value: longestWait, unit: "ms", aim: 50 },
    );
  }
  await program.stop();
  await backend.close();
  return measured;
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
  return { started: readyAt - startedAt, read: before - readyAt, longestWait };
}
