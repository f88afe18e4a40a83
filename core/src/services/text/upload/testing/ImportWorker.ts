import { answerImportMessage, type ToImportWorker } from "../../import/importMessages.ts";

/** The worker's work, done in place. */
export class ImportWorker {
  static readonly running = new Set<ImportWorker>();
  static readFiles = 0;
  onmessage?: (event: { data: unknown }) => void;
  constructor() {
    ImportWorker.running.add(this);
  }
  postMessage(message: ToImportWorker) {
    // One that has ended never answers.
    if (!ImportWorker.running.has(this)) return;
    ImportWorker.readFiles += 1;
    void answerImportMessage(message, (data) => {
      if (ImportWorker.running.has(this)) this.onmessage?.({ data: structuredClone(data) });
    });
  }
  terminate() {
    ImportWorker.running.delete(this);
  }
}
