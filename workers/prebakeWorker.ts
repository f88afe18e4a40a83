/*
 * Answers each message with one reply, through one answerer created at start.
 */
import { createPrebakeWorker, type ToPrebakeWorker } from "#core/speech/generation/prebakeText.ts";

const answer = createPrebakeWorker();

self.onmessage = ({ data }: MessageEvent<ToPrebakeWorker>) => self.postMessage(answer(data));
