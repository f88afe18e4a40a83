import { answerImportMessage, type ToImportWorker } from "#core/text/import/importMessages.ts";

/** A worker that has waited so long has been started ahead of its file. */
const REHEARSAL_AFTER_MS = 100;
const REHEARSED = `<h1>Chapter 1</h1>${"<p>It was late, and the old man by the sea was still waiting.</p>\n".repeat(50)}`;

// The first text takes several times as long as the next one, so it is one that nobody waits for.
const rehearsal = setTimeout(() => {
  void answerImportMessage({ kind: "file", file: new File([REHEARSED], "rehearsal.html") }, () => {});
}, REHEARSAL_AFTER_MS);

self.onmessage = ({ data }: MessageEvent<ToImportWorker>) => {
  clearTimeout(rehearsal);
  void answerImportMessage(data, (answer, transfer = []) => self.postMessage(answer, { transfer }));
};
