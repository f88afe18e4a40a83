import { preparePrebakeText, type ToPrebakeWorker } from "#core/speech/generation/prebakeText.ts";

self.onmessage = ({ data }: MessageEvent<ToPrebakeWorker>) => {
  preparePrebakeText(data, (answer) => self.postMessage(answer));
};
