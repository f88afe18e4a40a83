import { answerEnrichmentMessage, type ToEnrichmentWorker } from "#core/text/sentences/enrichmentMessages.ts";

self.onmessage = ({ data }: MessageEvent<ToEnrichmentWorker>) => {
  answerEnrichmentMessage(data, (answer, transfer = []) => self.postMessage(answer, { transfer }));
};
