import { answerImportMessage, type ToImportWorker } from "#core/text/import/importMessages.ts";

/** A worker that has waited so long has been started ahead of its file. */
const REHEARSAL_AFTER_MS = 100;
/** The first million characters take twice as long as those after them, so they are ones that nobody waits for. */
const REHEARSALS = 20;
/** Quotes and dashes as most books have them: for plain letters alone, the browser would prepare other code. */
const REHEARSED = [
  new File([pages("<p>It was late, and the old man by the sea was still waiting.</p>\n")], "rehearsal.html"),
  new File([pages("“It was late,” he said—and the old man’s café was still open…\n\n")], "rehearsal.txt"),
];

let hasFile = false;
setTimeout(rehearse, REHEARSAL_AFTER_MS);

async function rehearse(): Promise<void> {
  for (let left = REHEARSALS; left > 0 && !hasFile; left -= 1) {
    await answerImportMessage({ kind: "file", file: REHEARSED[left % 2] as File }, () => {});
    // The reader's file may have come.
    await new Promise((resolve) => setTimeout(resolve));
  }
}

self.onmessage = ({ data }: MessageEvent<ToImportWorker>) => {
  hasFile = true;
  void answerImportMessage(data, (answer, transfer = []) => self.postMessage(answer, { transfer }));
};

function pages(paragraph: string): string {
  return `Chapter 1\n\n${paragraph.repeat(1000)}`;
}
