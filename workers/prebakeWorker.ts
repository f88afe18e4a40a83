import { preparePrebakeText, type ToPrebakeWorker } from "#core/speech/generation/prebakeText.ts";

self.onmessage = ({ data }: MessageEvent<ToPrebakeWorker>) => self.postMessage(preparePrebakeText(data));
