import { strToU8, zipSync } from "fflate";
import { answerImportMessage, type ToImportWorker } from "#core/text/import/importMessages.ts";

/** When a worker without a file begins to rehearse. If it has waited so long, it was started ahead of its file. */
const REHEARSAL_AFTER_MS = 100;
/**
 * How many texts are read for practice while nobody waits. The first million characters take twice as long as later
 * ones.
 */
const REHEARSALS = 20;
const PARAGRAPHS = 1000;
const CHAPTERS = 20;

let hasFile = false;
setTimeout(rehearse, REHEARSAL_AFTER_MS);

async function rehearse(): Promise<void> {
  const files = [rehearsedEpub(), rehearsedText()];
  for (let left = REHEARSALS; left > 0 && !hasFile; left -= 1) {
    await answerImportMessage({ kind: "file", file: files[left % 2] as File }, () => {});
    // This lets the message with the reader's file in, which ends the rehearsal.
    await new Promise((resolve) => setTimeout(resolve));
  }
}

self.onmessage = ({ data }: MessageEvent<ToImportWorker>) => {
  hasFile = true;
  void answerImportMessage(data, (answer, transfer = []) => self.postMessage(answer, { transfer }));
};

/** A text with quotes and dashes as in most books. For plain letters alone, the browser would prepare other code. */
function rehearsedText(): File {
  const paragraph = "“It was late,” he said—and the old man’s café was still open…\n\n";
  return new File([`Chapter 1\n\n${paragraph.repeat(PARAGRAPHS)}`], "rehearsal.txt");
}

/** A book of as many files as a novel has, so that what is done once for each file is rehearsed, too. */
function rehearsedEpub(): File {
  const paragraph = "<p>It was late, and the old man by the sea was still waiting.</p>\n";
  const chapter = strToU8(`<h1>Chapter 1</h1>${paragraph.repeat(PARAGRAPHS / CHAPTERS)}`);
  const names = Array.from({ length: CHAPTERS }, (_, at) => `${at}.xhtml`);
  const items = names.map((name) => `<item id="${name}" href="${name}"/>`).join("");
  const spine = names.map((name) => `<itemref idref="${name}"/>`).join("");
  const archive = zipSync({
    "META-INF/container.xml": strToU8('<container><rootfiles><rootfile full-path="book.opf"/></rootfiles></container>'),
    "book.opf": strToU8(`<package><manifest>${items}</manifest><spine>${spine}</spine></package>`),
    ...Object.fromEntries(names.map((name) => [name, chapter])),
  });
  return new File([archive], "rehearsal.epub");
}
