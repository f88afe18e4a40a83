import { answerImportMessage, type ToImportWorker } from "#core/text/import/importMessages.ts";

self.onmessage = ({ data }: MessageEvent<ToImportWorker>) => {
  void answerImportMessage(data, (answer, transfer = []) => self.postMessage(answer, { transfer }));
};
